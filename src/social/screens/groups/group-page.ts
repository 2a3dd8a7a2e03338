import { html, render } from 'lit-html'
import type { ChatMessage } from '#src/agent/types'
import { roleName } from '#src/runtime/role/role-rules'
import { agent, findRole } from '#src/ui/agent'
import { fitHeight } from '#src/ui/controls/growing-field'
import { isEnter } from '#src/ui/controls/keys'
import { selectElement } from '#src/ui/elements'
import { icon } from '#src/ui/icons/icon'
import { addMarkup } from '#src/ui/late-screen'
import { hideOverlay, showOverlay } from '#src/ui/overlays/overlays'
import { showToast } from '#src/ui/overlays/toast'
import { phone } from '#src/ui/phone'
import { groupAvatarHtml } from '#src/ui/pictures/avatar'
import { draftPlace } from '#src/ui/stored/drafts'
import { markGroupRead } from '#src/ui/stored/read-marks'
import { unsentIn } from '#src/ui/stored/unsent'
import type { GroupChat } from '../../types'
import { applyGroupBackground, readGroupBackground } from './background'
import { showGroupChanges } from './group-list'
import markup from './group-page.html?raw'
import { createGroupSettings } from './group-settings'
import { createMentionMenu } from './mention-menu'
import { findGroup, membersOf } from './people'
import { createThread } from './thread'
import './groups.css'

export const createGroupPage = () => {
  addMarkup(markup)
  const page = selectElement('#group-page')!
  const field = selectElement<HTMLTextAreaElement>('#gc-input')!
  const typing = selectElement('#gc-typing')!
  let openGroupId: string | null = null
  /** Groups that were open since the page began: what is on its way there will tell how it ends. */
  const seen = new Set<string>()
  /** Stops what the user has set going, by its group: there the others talk on when the page is left. */
  const groupSendAbort = new Map<string | null, AbortController>()

  const thread = createThread()
  const mentionMenu = createMentionMenu(field, () => membersOf(findGroup(openGroupId)))
  const openGroupSettings = createGroupSettings(page)

  const drawHead = ({ id, avatar, title, memberIds }: GroupChat) =>
    render(
      html`
        <button class="gc-back" data-close><span class="sign">‹${icon('back')}</span> 退出</button>
        ${groupAvatarHtml(avatar)}
        <div class="gc-title">
          <h1 class="cut">${title}</h1>
          <p class="small cut">${memberIds.map((member) => roleName(findRole(member))).join('、')}</p>
        </div>
        <button @click=${() => openGroupSettings(id)}>设置</button>
      `,
      selectElement('#gc-head')!,
    )

  const unsentOf = (groupId: string) => unsentIn(draftPlace(groupId, 'group'))

  const showText = () => {
    field.value = openGroupId ? unsentOf(openGroupId).words() : ''
    fitHeight(field)
  }

  const typed = () => {
    fitHeight(field)
    if (openGroupId) unsentOf(openGroupId).keepWords(field.value)
  }

  const showArrival = (message: ChatMessage) => {
    if (message.conversationId !== openGroupId) return
    thread.addLine(message)
    markGroupRead(openGroupId)
  }

  /** The line was not stored: its row goes, and its words return to the field. */
  const giveBack = (groupId: string, text: string, why: string) => {
    const unsent = unsentOf(groupId)
    unsent.keepWords([text, unsent.words()].filter(Boolean).join('\n'))
    if (groupId !== openGroupId) return showToast(`刚才那句没发到群里：${why}`)
    thread.show(agent().getGroupMessages(groupId))
    thread.addEvent(why)
    showText()
  }

  const showTyping = () => {
    typing.hidden = !groupSendAbort.has(openGroupId)
  }

  /** Told at once, so that the note stands before the line with which the user cut in. */
  const abortGroupSend = () => {
    const talk = groupSendAbort.get(openGroupId)
    if (!talk) return
    talk.abort()
    groupSendAbort.delete(openGroupId)
    showTyping()
    thread.addEvent('（你打断了他们）')
  }

  const sendGroupChatInput = async () => {
    const groupId = openGroupId
    const message = field.value.trim()
    if (!groupId || !message) return
    const tell = (text: string) => groupId === openGroupId && thread.addEvent(text)
    abortGroupSend()
    const own = new AbortController()
    groupSendAbort.set(groupId, own)
    mentionMenu.close()
    const endSending = unsentOf(groupId).beginSending(message)
    showText()
    showTyping()
    thread.addLine({ role: 'user', content: message })
    try {
      const { replies, interrupted } = await agent().groupChatSend(
        { groupId, message },
        {
          signal: own.signal,
          onStored: endSending,
          onGroupMessage: (line) => {
            showArrival(line)
            showGroupChanges()
          },
          onMemberError: (failure) => tell(`${failure.name} 没接上话（${failure.message}）`),
        },
      )
      if (!replies && !interrupted) tell('这次没有人接话…')
    } catch (error) {
      endSending()
      giveBack(groupId, message, (error as Error).message || '发送失败')
    }
    if (groupSendAbort.get(groupId) === own) groupSendAbort.delete(groupId)
    showTyping()
    showGroupChanges()
  }

  const left = () => {
    mentionMenu.close()
    openGroupId = null
    showGroupChanges()
  }

  selectElement('#gc-send')!.addEventListener('click', sendGroupChatInput)
  selectElement('#gc-stop')!.addEventListener('click', abortGroupSend)
  // The keyboard stays up while something beside the field is pressed.
  selectElement('#gc-foot')!.addEventListener('mousedown', (event) => event.target !== field && event.preventDefault())
  field.addEventListener('input', typed)
  field.addEventListener('keydown', (event) => {
    if (!isEnter(event)) return
    event.preventDefault()
    if (!mentionMenu.takeFirst()) void sendGroupChatInput()
  })
  phone().events.on('morvik-group-message', ({ message }) => showArrival(message))
  phone().events.on('morvik-groups-changed', () => {
    const group = findGroup(openGroupId)
    if (group) drawHead(group)
  })

  return (groupId: string): void => {
    const group = findGroup(groupId)
    if (!group || groupId === openGroupId) return
    hideOverlay(page.id)
    openGroupId = groupId
    drawHead(group)
    applyGroupBackground(page, readGroupBackground(groupId))
    const lines = agent().getGroupMessages(groupId)
    thread.show(lines)
    if (!seen.has(groupId)) unsentOf(groupId).takeBack(lines)
    seen.add(groupId)
    showText()
    showTyping()
    showOverlay(page.id, { back: mentionMenu.close, hidden: left, isPlace: true })
    markGroupRead(groupId)
  }
}
