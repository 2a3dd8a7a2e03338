import { render } from 'lit-html'
import { drawOnce, writeClass } from '#src/ui/elements'
import { phone } from '#src/ui/phone'
import { renderMarkdownLite } from '#src/ui/text/markdown-lite'
import { settledEnd, shownReplyText } from '../text/reply-text-rules'
import { withoutOpening } from '../text/sentence-rules'
import { bubbleHtml, sentenceBubblesHtml, TYPING_DOTS, thinkingHtml } from './messages/bubbles'
import { chatLook } from './messages/chat-look'
import { appendTyping } from './messages/message-list'
import { contentOf, typingHtml } from './messages/message-row'
import { scrollChatToEnd } from './scroll'

export interface LiveReply {
  row: HTMLElement
  /** Draws what there is so far, soon. */
  show(soFar: { text?: string; thinking?: string }): void
}

/** Some thirty drawings a second read as smoothly as sixty, and leave the phone half of the work. */
const REST_MS = 20

/** A place in an element before which things can be put. */
const mark = (parent: Element): Comment => parent.appendChild(document.createComment(''))

/**
 * The bubble of a reply that is being written. Lines that are over stay as they were drawn;
 * only the last ones are drawn again, so that a long reply costs no more than a short one.
 */
export const startLiveReply = (): LiveReply => {
  const row = appendTyping()
  const look = chatLook()
  const content = contentOf(row)
  const inOneBubble = !look.isImsgFamily && !look.usesSentenceBubbles
  let latest = { text: '', thinking: '' }
  let isWaiting = false
  let settled = ''
  let places: { thinking: Comment; settled: Comment; growing: Comment } | undefined

  const pieces = (text: string) => {
    if (inOneBubble) return renderMarkdownLite(text)
    return look.isImsgFamily ? bubbleHtml({ role: 'assistant', content: text }, look) : sentenceBubblesHtml(text, look)
  }

  const growing = (text: string) => pieces(inOneBubble ? text : withoutOpening(text))
  const dots = inOneBubble ? TYPING_DOTS : typingHtml(look)

  const begin = () => {
    // The tool that the role has used stays named above its words.
    const badge = content.querySelector('.tool-badge')
    content.textContent = ''
    if (badge) content.append(badge)
    settled = ''
    const thinking = mark(content)
    const bubble = inOneBubble ? content.appendChild(document.createElement('div')) : content
    if (inOneBubble) bubble.className = 'bubble'
    places = { thinking, settled: mark(bubble), growing: mark(bubble) }
    return places
  }

  const settle = (text: string, before: Comment) => {
    if (!text.trim()) return
    const fragment = drawOnce(pieces(text))
    fragment.querySelector('.tail')?.classList.remove('tail')
    before.before(fragment)
  }

  const draw = () => {
    isWaiting = false
    const text = shownReplyText(latest.text, phone().platform, { partial: true })
    const thinking = look.isChatBlue ? '' : latest.thinking
    if (!places && !text.trim() && !thinking) return
    // A service that is asked again begins anew.
    const at = places && text.startsWith(settled) ? places : begin()
    const end = settledEnd(text, settled.length)
    settle(text.slice(settled.length, end), at.settled)
    settled = text.slice(0, end)
    render(thinkingHtml(thinking), content, { renderBefore: at.thinking })
    render(text.trim() ? growing(text.slice(end)) : dots, at.growing.parentElement!, { renderBefore: at.growing })
    if (inOneBubble) writeClass(at.growing.parentElement!, 'tail', !!text.trim())
    scrollChatToEnd()
  }

  return {
    row,
    show(soFar) {
      latest = { ...latest, ...soFar }
      if (!isWaiting) setTimeout(() => requestAnimationFrame(draw), REST_MS)
      isWaiting = true
    },
  }
}
