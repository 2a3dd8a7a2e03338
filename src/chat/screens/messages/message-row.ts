import { html, nothing, render } from 'lit-html'
import { dropRepeatedSentences } from '../../../agent/reply/repeated-sentence-rules'
import { agent } from '../../../ui/agent'
import { homeAvatarHtml } from '../../../ui/avatar'
import { isNativeApp } from '../../../ui/web-view/platform'
import type { ChatLook } from '../../chat-look-rules'
import type { MessageView, ShownMessage } from '../../types'
import { bubbleHtml, pictureHtml, sentenceBubblesHtml, TYPING_DOTS, thinkingHtml, usageHtml } from './bubbles'
import { messageMetaHtml } from './meta'

/** The words that are shown of a message; what others are told by a reply stays hidden. */
const shownText = ({ role, content }: ShownMessage): string =>
  role === 'assistant' && isNativeApp() ? dropRepeatedSentences(content) : content

const avatarHtml = ({ role }: ShownMessage) => {
  const { character } = agent().getSettings()
  return role === 'user'
    ? homeAvatarHtml(character.userAvatar, character.userName || '你')
    : homeAvatarHtml(character.avatar, character.name)
}

const bodyHtml = (view: MessageView, text: string, look: ChatLook) => {
  const { message } = view
  const ofRole = message.role === 'assistant'
  const quiet = look.isWeChatTheme || look.isSilver || look.isChatBlue
  return html`<div class="body"
    >${ofRole && !look.isChatBlue ? thinkingHtml(message.thinking) : nothing}${pictureHtml(message.image)}${sentenceBubblesHtml(text, look)}${ofRole && !quiet ? usageHtml(message.usage) : nothing}${messageMetaHtml(view, text, look)}</div
  >`
}

const hasPressMenu = (look: ChatLook): boolean => look.isWeChatTheme || look.isSilver || look.usesIosPressMenu

/** Draws a template once. What comes out is plain DOM from then on. */
const drawOnce = (template: unknown): HTMLElement => {
  const fragment = document.createDocumentFragment()
  render(template, fragment)
  return fragment.firstElementChild as HTMLElement
}

/** The row of one message. */
export const messageRow = (view: MessageView, look: ChatLook): HTMLElement => {
  const { message } = view
  const side = message.role === 'user' ? 'me' : 'ai'
  const text = shownText(message)
  const id = message.id || nothing
  if (look.isImsgFamily) {
    return drawOnce(
      html`<div class="ig ${side}" data-msg-id=${id}>${bubbleHtml({ ...message, content: text }, look)}${messageMetaHtml(view, text, look)}</div>`,
    )
  }
  const menuText = message.id && text && hasPressMenu(look) ? text : nothing
  return drawOnce(
    html`<div class="msg ${side}" data-msg-id=${id} data-msg-content=${menuText}
      >${document.body.classList.contains('chat-avatars-on') ? html`<div class="who">${avatarHtml(message)}</div>` : nothing}${bodyHtml(view, text, look)}</div
    >`,
  )
}

/** A reply that is still to come. `contentOf` its row is drawn again with lit-html while it grows. */
export const typingRow = (look: ChatLook): HTMLElement => {
  const row = document.createElement('div')
  row.className = look.isImsgFamily ? 'ig ai live-typing' : 'msg ai live-typing'
  if (!look.isImsgFamily) row.append(document.createElement('div'))
  row.firstElementChild?.classList.add('body')
  render(typingHtml(look), contentOf(row))
  return row
}

export const contentOf = (row: HTMLElement): HTMLElement => row.querySelector<HTMLElement>('.body') ?? row

export const typingHtml = (look: ChatLook) =>
  look.isImsgFamily
    ? html`<div class="bubble ib in typing">${TYPING_DOTS}</div>`
    : look.usesSentenceBubbles
      ? html`<div class="ibm typing">${TYPING_DOTS}</div>`
      : TYPING_DOTS

/** Something that happened, as a line of its own. */
export const eventLine = (text: string, id?: string): HTMLElement =>
  drawOnce(html`<p class="msg-event" data-msg-id=${id || nothing}>${text}</p>`)

export const timeDivider = (kind: 'wx-time' | 'idate', text: string): HTMLElement =>
  drawOnce(html`<p class=${kind}>${text}</p>`)
