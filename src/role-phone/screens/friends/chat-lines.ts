/*
 * Turns private messages into chat rows: the phone owner's lines on one side, the friend's on the
 * other, with a time above the first line and after a pause. It holds no state of its own; the
 * ticked ids and the click handler come in with the thread. Rows whose inputs are unchanged are
 * not rendered again.
 */
import { html, nothing } from 'lit-html'
import { guard } from 'lit-html/directives/guard.js'
import { repeat } from 'lit-html/directives/repeat.js'
import { clockText, MINUTE_MS } from '#src/runtime/basics/date-rules'
import { icon } from '#src/ui/icons/icon'
import { homeAvatarHtml, userFaceHtml } from '#src/ui/pictures/avatar'
import { slashedDay } from '#src/ui/text/dates'
import { renderMarkdownLite } from '#src/ui/text/markdown-lite'
import type { AiFriendRow, PrivateLine } from '../../types'

export interface Thread {
  owner: { id: string; name: string; avatar: string }
  friend: AiFriendRow
  /** The ids of the lines that are ticked. */
  chosen: Set<string>
  /**
   * Called for a click on any line, in every mode; the receiver decides whether it counts.
   */
  choose(lineId: string): void
}

export const friendFaceHtml = ({ isUser, otherAvatar, otherName }: AiFriendRow) =>
  isUser ? userFaceHtml() : homeAvatarHtml(otherAvatar, otherName || '?')

const lineHtml = (line: PrivateLine, afterPause: boolean, { owner, friend, chosen, choose }: Thread) => {
  const own = line.senderId === owner.id
  const isChosen = chosen.has(line.id)
  return html`
    ${afterPause ? html`<time class="ph-chat-time small figures">${slashedDay(line.createdAt)} ${clockText(line.createdAt)}</time>` : nothing}
    <div class="ph-line ${own ? 'ph-own' : ''}" data-id=${line.id} @click=${() => choose(line.id)}>
      <button class="ph-line-tick" role="checkbox" aria-label="选择这条消息" aria-checked=${isChosen}>${icon('check')}</button>
      <div class="ph-line-said">
        ${own ? homeAvatarHtml(owner.avatar, owner.name) : friendFaceHtml(friend)}
        <div class="ph-line-body">
          ${own ? nothing : html`<span class="ph-line-name cut">${line.senderName}</span>`}
          <div class="bubble">${renderMarkdownLite(line.content)}</div>
          ${own && line.impersonatedByUser ? html`<span class="ph-line-note small">这条是你帮TA发的，对方不知道</span>` : nothing}
        </div>
      </div>
    </div>
  `
}

export const linesHtml = (lines: PrivateLine[], thread: Thread) => {
  let before = 0
  const rows = lines.map((line) => {
    // A time is shown after more than five minutes: for lines at 10:00, 10:04 and 10:12 it stands
    // above the first and the third. A gap of exactly five minutes gets none.
    const afterPause = line.createdAt > 0 && (!before || line.createdAt - before > 5 * MINUTE_MS)
    // A line without a time leaves the last known one in place for the next comparison.
    before = line.createdAt || before
    return { line, afterPause }
  })
  // The set of ticked ids is changed in place, so guard could not notice a tick from the set
  // itself. It gets the membership of this line as a plain boolean instead.
  return repeat(
    rows,
    ({ line }) => line.id,
    ({ line, afterPause }) =>
      guard([line, afterPause, thread.chosen.has(line.id)], () => lineHtml(line, afterPause, thread)),
  )
}
