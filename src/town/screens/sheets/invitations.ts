/*
 * Makes the sheets for all invitations, for a single one, and for writing a new one. The bodies
 * are functions that read the snapshot again at each drawing, so a status that changes while a
 * sheet is open shows at the next redraw. For that reason the single sheet holds on to the id and
 * not to the invitation it found at first. Changes go through `town.run`, which also gets the
 * sheet to open.
 */
import { html, nothing } from 'lit-html'
import { agent } from '#src/ui/agent'
import { icon } from '#src/ui/icons/icon'
import { townIcon } from '../look/town-look'
import { invitationCardHtml } from './cards'
import { growing } from './lists'
import { emptyHtml, formHtml, note, sign } from './parts'
import { invite, sendCityCard } from './send-card'
import { findInvitation, nameOf, placeNameOf, type Sheet, type Town, viewedName } from './town'

export const invitationsSheet = (town: Town): Sheet => {
  // Made once per sheet and outside `body`; inside it, each redraw would start again at the first
  // batch.
  const list = growing(town)
  const body = () => {
    // Sorting works in place, so it is done on a copy to leave the snapshot's order alone.
    const newestFirst = [...town.snapshot.invitations].sort((a, b) => b.createdAt - a.createdAt)
    return newestFirst.length
      ? list.cut(newestFirst).map((invitation) => invitationCardHtml(town, invitation))
      : emptyHtml('点开喜欢的地点，邀请他一起去吧。')
  }
  return { title: '小城邀约', isLive: true, body, more: list.more }
}

/**
 * Returns undefined for an unknown id, so the caller must cope with there being no sheet.
 */
export const invitationSheet = (town: Town, id: string): Sheet | undefined => {
  const invited = findInvitation(town, id)
  if (!invited) return
  const askInChat = () =>
    town.run(
      () => {
        // Looked up again at the click so that the card is sent with the invitation's latest
        // state. The button is drawn only after `body` has found the invitation.
        const invitation = findInvitation(town, id)!
        return sendCityCard(town, invitation.placeId, invitation)
      },
      () => town.sheets.invitation(id),
    )
  const cancel = () => town.run(() => agent().cityCancelInvitation!(id), town.sheets.invitations)
  const body = () => {
    const invitation = findInvitation(town, id)
    // The invitation was there on opening but can be missing from a later snapshot.
    if (!invitation) return emptyHtml('这份邀请已不存在')
    const { placeId, status, sender, actorId } = invitation
    // Asking in the chat is offered for the user's own pending invitations. Cancelling is offered
    // whoever sent it, as long as the status is pending, accepted or arrived.
    return html`
      ${invitationCardHtml(town, invitation, true)}
      <div class="ct-buttons">
        <button class="button wide quiet" @click=${() => town.locate(placeId)}>${sign('⌖', townIcon('spot'))}去地图看看，选择是否打卡</button>
        ${
          status === 'pending' && sender === 'user'
            ? html`
                <button class="button wide" @click=${askInChat}>${icon('chat')}在聊天里问问${nameOf(town, actorId)}</button>
                ${note('是否赴约由他决定。若还没回复，可以在聊天里继续聊这次邀请。')}
              `
            : nothing
        }
        ${
          ['pending', 'accepted', 'arrived'].includes(status)
            ? html`<button class="button wide plain" @click=${cancel}>取消这次邀约</button>`
            : nothing
        }
      </div>
      ${note('接受邀请只安排他的行程；你仍需主动打卡。路线进度会在打开地图或聊天时同步，不补造错过的离线到访。')}
    `
  }
  return { title: '在小城见一面', placeId: invited.placeId, isLive: true, body }
}

export const inviteFormSheet = (town: Town, placeId: string): Sheet => {
  // Here `note` is the typed text and hides the imported helper of the same name. `isWanted` comes
  // from `town.run` and is passed on to `invite`.
  const send = ({ note = '' }: Record<string, string>) =>
    town.run((isWanted) => invite(town, placeId, note, isWanted), town.sheets.invitations)
  const body = () =>
    formHtml(
      send,
      html`
        <p class="note">${placeNameOf(town, placeId)}</p>
        <textarea class="input voice" name="note" maxlength="400" required aria-label="想说的话" placeholder="想和他在这里做些什么？"></textarea>
      `,
      '发出邀请，听听他的想法',
      note('会发送到你和他的聊天，使用当前配置的模型。他可以接受，也可以婉拒。'),
    )
  return { title: `邀请${viewedName(town)}`, isForm: true, placeId, body }
}
