/*
 * Lists a role's friends with their last message, opens a chat with one of them and removes
 * friendships. List and chat render into the same place, so a flag records which of the two has
 * it, and the list redraws itself on new messages only while it is showing. A chat gets the list's
 * draw as its way back, which resets the flag and reads the friends anew.
 */
import { html, nothing, render } from 'lit-html'
import { plainWords } from '#src/chat/text/markdown-rules'
import { clockText, localToday } from '#src/runtime/basics/date-rules'
import { cutText } from '#src/runtime/basics/text-rules'
import { messageOf } from '#src/runtime/basics/value-rules'
import { agent } from '#src/ui/agent'
import { ask, dialogs } from '#src/ui/overlays/dialog'
import { phone } from '#src/ui/phone'
import { slashedDay, toLocalDate } from '#src/ui/text/dates'
import type { AiFriendRow } from '../../types'
import { type PhoneView, viewHeadHtml } from '../page/phone-view'
import { friendFaceHtml } from './chat-lines'
import { phoneOpenChat } from './friend-chat'
import './friends.css'

const NO_FRIENDS = '还没有加到任何好友——跟别的角色同处一个群聊，或者在同一条朋友圈评论区聊过天，才会互相加上。'

/**
 * Clock time for today, the date for any other day.
 */
const timeText = (at: number): string => (localToday(at) === toLocalDate() ? clockText(at) : slashedDay(at))

/** The chat app of a role's phone: its friends, and the user among them. */
export const showFriends = (view: PhoneView): void => {
  const remove = async (friendshipId: string, name: string) => {
    const note = '两人的私聊记录会一起删掉，无法恢复。以后再同处一个群或评论区聊过天，可能会重新加上。'
    if (!(await ask({ title: `删除好友「${name}」？`, note, yes: '删除', no: '取消', danger: true }))) return
    try {
      await agent().removeAiFriendship(friendshipId)
    } catch (error) {
      await dialogs.alert(messageOf(error) || '删除失败')
    }
    // The question and the removal both take time, so the view may be closed or a chat open by
    // now; drawing would then replace it. After a failure the list is drawn as well.
    if (view.isOpen() && !inChat) draw()
  }

  let inChat = false
  const open = (friend: AiFriendRow) => {
    // Set before the chat opens, so that a message arriving from then on does not bring the list
    // back over it.
    inChat = true
    phoneOpenChat(view, friend, draw)
  }

  // The user's own row has no button for removal.
  const rowHtml = (friend: AiFriendRow) => {
    const name = friend.otherName || '未知'
    const removal = html`<button class="ph-friend-remove" aria-label="删除好友 ${name}"
      @click=${() => remove(friend.friendshipId, name)}>删除</button>`
    return html`
      <div class="row ph-friend">
        <button class="ph-friend-open" @click=${() => open(friend)}>
          ${friendFaceHtml(friend)}
          <span class="text"><strong class="cut">${name}</strong><span class="note cut">${cutText(plainWords(friend.lastMessage), 60)}</span></span>
          <time class="small figures">${friend.lastAt ? timeText(friend.lastAt) : nothing}</time>
        </button>
        ${friend.isUser ? nothing : removal}
      </div>
    `
  }

  const draw = () => {
    inChat = false
    // The hint about finding friends also appears when the user is the only entry, and for an
    // empty list, where every() is true.
    const friends = agent().listAiFriends(view.ownerId)
    view.showPhoneView('friends')
    render(
      html`
        ${viewHeadHtml(view, '好友')}
        <div class="ph-friends">
          ${friends.map(rowHtml)}
          ${friends.every(({ isUser }) => isUser) ? html`<p class="note ph-no-friends">${NO_FRIENDS}</p>` : nothing}
        </div>
      `,
      view.place,
    )
  }
  draw()
  // The listener's unsubscribe function goes straight to onLeave. Messages that arrive during a
  // chat are skipped here, and show up when the list is drawn on return.
  view.onLeave(phone().events.on('vemo-private-line-added', () => !inChat && draw()))
}
