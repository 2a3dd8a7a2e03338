import { html, nothing } from 'lit-html'
import type { TokenUsage } from '#src/agent/types'
import { writeClass } from '#src/ui/elements'
import { mediaSource } from '#src/ui/pictures/media-source'
import { renderMarkdownLite } from '#src/ui/text/markdown-lite'
import type { ChatLook } from '../../history/chat-look-rules'
import { type BubblePiece, splitSentenceBubbles } from '../../text/sentence-rules'
import type { ShownMessage } from '../../types'
import { foldButton } from '../cards/fold'
import { usageLine } from './meta'

export const thinkingHtml = (thinking?: string) =>
  thinking
    ? html`<div class="think collapsed"
        >${foldButton({ button: 'think-label', part: 'think', labels: ['思考过程', '思考过程'] })}<div class="tbody">${thinking}</div></div
      >`
    : nothing

export const usageHtml = (usage?: TokenUsage | null) =>
  usage ? html`<div class="rstat ai tok">${usageLine(usage)}</div>` : nothing

/** Three points: a reply is on its way. */
export const TYPING_DOTS = html`<span class="dots"><i></i><i></i><i></i></span>`

/** Most bubbles hold plain words; hundreds of them are drawn at once. */
const wordsHtml = (text: string) => (/[`*]/.test(text) ? renderMarkdownLite(text) : text)

const bubble = (kind: string) => (piece: BubblePiece, at: number, pieces: BubblePiece[]) =>
  html`<div class="bubble ${kind}${piece.code ? ' code' : ''}${at === pieces.length - 1 ? ' tail' : ''}">${wordsHtml(piece.text)}</div>`

/** The words of a message outside the iMessage themes: sentence by sentence, or all in one. */
export const sentenceBubblesHtml = (text: string, look: ChatLook) => {
  if (!text.trim()) return nothing
  const whole = look.isFloralChat || !look.usesSentenceBubbles
  return (whole ? [{ text }] : splitSentenceBubbles(text)).map(bubble(look.usesSentenceBubbles ? 'ibm' : ''))
}

/** A whole message in the iMessage themes. */
export const bubbleHtml = ({ role, content, thinking, image, usage }: ShownMessage, look: ChatLook) => {
  const mine = role === 'user'
  const pieces = content.trim() ? splitSentenceBubbles(content, { joinShort: !look.isImsgBlack }) : []
  return [
    mine ? nothing : thinkingHtml(thinking),
    pictureHtml(image, 'ibpic'),
    pieces.map(bubble(`ib ${mine ? 'out' : 'in'}`)),
    mine || look.isImsgBlack || !usage ? nothing : html`<div class="istat">${usageLine(usage)}</div>`,
  ]
}

/** The rest of a backup may still be on its way, with the older pictures. */
const showWhetherFound = ({ type, target }: Event) => writeClass(target as Element, 'not-found', type === 'error')

export const pictureHtml = (source?: string, kind = '') =>
  source
    ? html`<img
        class="pic ${kind}"
        src=${mediaSource(source)}
        alt="图片"
        @load=${showWhetherFound}
        @error=${showWhetherFound}
      />`
    : nothing
