import { html, nothing, render } from 'lit-html'
import { splitTranslation } from '#src/agent/reply/translation-rules'
import { agent } from '#src/ui/agent'
import { drawOnce } from '#src/ui/elements'
import { phone } from '#src/ui/phone'
import { homeAvatarHtml, userFaceHtml } from '#src/ui/pictures/avatar'
import { renderMarkdownLite } from '#src/ui/text/markdown-lite'
import { isIos, isNativeApp } from '#src/ui/web-view/platform'
import { normalizeSongCard } from '#src/voice/music/song-card-rules'
import type { ChatLook } from '../../history/chat-look-rules'
import { voiceItemsOf } from '../../text/card-rules'
import { withoutLongFiles } from '../../text/file-text-rules'
import { shownReplyText } from '../../text/reply-text-rules'
import type { MessageView, ShownMessage } from '../../types'
import { cityCardHtml } from '../cards/city-card'
import { songCardHtml } from '../cards/song-card'
import { transferCardHtml, transferTipHtml } from '../cards/transfer-card'
import { translationCardHtml } from '../cards/translation-card'
import { voiceFollowupHtml, voiceMessageHtml } from '../cards/voice-message'
import { bubbleHtml, pictureHtml, sentenceBubblesHtml, TYPING_DOTS, thinkingHtml, usageHtml } from './bubbles'
import { actionButtonsHtml, messageMetaHtml } from './meta'

const drawElement = (template: unknown) => drawOnce(template).firstElementChild as HTMLElement

/** What is read of a message, without what stands beside the words. */
export const wordsOf = ({ role, content }: ShownMessage): { text: string; translation: string } => {
  if (role === 'user') return { text: content, translation: '' }
  const { primary, translation } = splitTranslation(shownReplyText(content, phone().platform))
  return { text: primary, translation }
}

export const speakerName = (role: ShownMessage['role']): string => {
  const { name, userName } = agent().getSettings().character
  return role === 'assistant' ? name.trim() || 'TA' : userName.trim() || '你'
}

/** The face of who said it. */
export const speakerFace = (role: ShownMessage['role']) => {
  const { character } = agent().getSettings()
  return role === 'assistant' ? homeAvatarHtml(character.avatar, character.name) : userFaceHtml()
}

const whoHtml = (role: ShownMessage['role']) =>
  document.body.classList.contains('chat-avatars-on') ? html`<div class="who">${speakerFace(role)}</div>` : nothing

/** A card with what was written beside it, or the voices with theirs; nothing for a message of words alone. */
const cardsHtml = (message: ShownMessage, text: string) => {
  const voices = voiceItemsOf(message)
  const spoken = voices.length ? [voiceFollowupHtml(message.voiceFollowup), voices.map(voiceMessageHtml)] : undefined
  const { transfer, role } = message
  if (!transfer) return spoken
  const written = text && !text.startsWith('[微信转账]') ? renderMarkdownLite(text) : undefined
  const beside = role === 'assistant' && (spoken ?? written)
  return [transferCardHtml(transfer), beside ? html`<div class="transfer-followup">${beside}</div>` : nothing]
}

const imsgContent = (view: MessageView, text: string, look: ChatLook) => {
  const { message } = view
  const cards = cardsHtml(message, text)
  if (!cards) return bubbleHtml({ ...message, content: text }, look)
  const side = message.role === 'user' ? 'out' : 'in tail'
  return [
    html`<div class="ib ${side} ${message.transfer ? 'transfer-shell' : 'voice-shell'}">${cards}</div>`,
    message.role === 'assistant' && !look.isImsgBlack ? usageHtml(message.usage) : nothing,
  ]
}

/** Two themes keep the time close: beside the last bubble, and on the iPhone in it. */
const placeTime = (row: HTMLElement, look: ChatLook): HTMLElement => {
  if (!look.isChatBlue && !(look.isSilver && isIos())) return row
  const last = [...row.querySelectorAll('.body > .ibm')].pop()
  const time = row.querySelector('.chatblue-time, .sg-time')
  if (!last || !time) return row
  if (look.isChatBlue) {
    const line = document.createElement('div')
    line.className = 'chatblue-last-row'
    last.replaceWith(line)
    line.append(last, time)
  } else {
    last.append(time)
  }
  return row
}

/** The iPhone's way, and that of every theme that draws no buttons. */
export const hasPressMenu = (look: ChatLook): boolean =>
  look.usesIosPressMenu || look.isWeChatTheme || look.isSilver || look.isChatBlue || look.isImsgBlack

const wordsRow = (view: MessageView, look: ChatLook): HTMLElement => {
  const { message } = view
  const side = message.role === 'user' ? 'me' : 'ai'
  const { text, translation } = wordsOf(message)
  const drawn = withoutLongFiles(text)
  const isVoice = voiceItemsOf(message).length > 0
  const below = [
    isVoice ? nothing : translationCardHtml(translation),
    messageMetaHtml(view, look),
    message.transfer ? transferTipHtml(message.transfer) : nothing,
  ]
  const menuText = message.id && text && !message.transfer && !isVoice && hasPressMenu(look) ? text : nothing
  const id = message.id || nothing
  if (look.isImsgFamily) {
    return drawElement(
      html`<div class="ig ${side}" data-msg-id=${id} data-msg-content=${menuText}>${imsgContent(view, drawn, look)}${below}</div>`,
    )
  }
  const ofRole = message.role === 'assistant'
  const counts = ofRole && !look.isWeChatTheme && !look.isSilver && !look.isChatBlue
  // There the theme puts together what was said within some minutes.
  const time = (isIos() && look.isGlassNight && message.createdAt) || nothing
  const row = drawElement(
    html`<div class="msg ${side}" data-msg-id=${id} data-msg-content=${menuText} data-ts=${time}
      >${whoHtml(message.role)}<div class="body ${message.transfer ? 'transfer-body' : ''}"
        >${ofRole && !look.isChatBlue ? thinkingHtml(message.thinking) : nothing}${pictureHtml(message.image)}${cardsHtml(message, drawn) ?? sentenceBubblesHtml(drawn, look)}${below[0]}${counts ? usageHtml(message.usage) : nothing}${below.slice(1)}</div
      ></div
    >`,
  )
  return placeTime(row, look)
}

/** The row of one message. */
export const messageRow = (view: MessageView, look: ChatLook): HTMLElement => {
  const { message } = view
  const { id, content, cityCard, music, role } = message
  if (cityCard && isNativeApp() && (cityCard.trackingRequestId || cityCard.placeId)) {
    const words = content ? html`<p class="bubble tail">${content}</p>` : nothing
    const meta = cityCard.trackingRequestId ? nothing : messageMetaHtml(view, look)
    return drawElement(
      html`<div class="city-chat-message msg ${role === 'user' ? 'me' : 'ai'}" data-msg-id=${id || nothing}>${cityCardHtml(cityCard)}${words}${meta}</div>`,
    )
  }
  const song = role === 'user' && isIos() && normalizeSongCard(music)
  if (song && song.kind !== 'chat') {
    return drawElement(
      html`<div class="listen-message msg me" data-msg-id=${id || nothing}>${songCardHtml(song, content)}${messageMetaHtml(view, look)}</div>`,
    )
  }
  return wordsRow(view, look)
}

/** Gives a row its buttons, where its theme has any. */
export const drawActions = (row: Element, view: MessageView): void => {
  const group = row.querySelector<HTMLElement>('.msg-actions')
  if (group) render(actionButtonsHtml(view, wordsOf(view.message).text), group)
}

export const typingHtml = (look: ChatLook) =>
  html`<div class="bubble typing ${look.isImsgFamily ? 'ib in' : look.usesSentenceBubbles ? 'ibm' : ''}">${TYPING_DOTS}</div>`

/** Where the words of a growing reply are drawn, with lit-html. */
export const contentOf = (row: HTMLElement): HTMLElement => row.querySelector<HTMLElement>('.body') ?? row

/** A reply that is still to come. */
export const typingRow = (look: ChatLook): HTMLElement => {
  const row = drawElement(
    look.isImsgFamily
      ? html`<div class="ig ai live-typing"></div>`
      : html`<div class="msg ai live-typing">${whoHtml('assistant')}<div class="body"></div></div>`,
  )
  render(typingHtml(look), contentOf(row))
  return row
}

/** Something that happened, as a line of its own. A picture that the role has chosen can be looked at from there. */
export const eventLine = (text: string, { id, lookChange }: Partial<ShownMessage> = {}): HTMLElement =>
  drawElement(
    isIos() && lookChange?.image
      ? html`<p class="msg-event ios-look-event" role="button" tabindex="0" data-msg-id=${id || nothing} data-look-image=${lookChange.image} data-look-kind=${lookChange.kind ?? ''}>${text}</p>`
      : html`<p class="msg-event" data-msg-id=${id || nothing}>${text}</p>`,
  )

export const timeDivider = (kind: 'wx-time' | 'idate', text: string): HTMLElement =>
  drawElement(html`<p class=${kind}>${text}</p>`)
