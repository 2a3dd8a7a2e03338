import { cutText } from '#src/runtime/basics/text-rules'

export interface MessageSearchHit {
  /** Of the message. */
  id: string
  conversationId: string
  conversationTitle: string
  role: 'user' | 'assistant'
  /** As the chat shows it. */
  content: string
  createdAt: number
}

const BEFORE = 20
const AFTER = 40

/** The words as they stand in the text, with a little of what is around them. */
export const searchSnippet = (content: string, query: string) => {
  const at = content.toLowerCase().indexOf(query.toLowerCase())
  if (at < 0) return { before: cutText(content, 80), match: '', after: '' }
  const end = at + query.length
  const start = cutText(content.slice(0, at), Math.max(0, at - BEFORE)).length
  const after = cutText(content.slice(end), AFTER)
  return {
    before: (start > 0 ? '…' : '') + content.slice(start, at),
    match: content.slice(at, end),
    after: after + (end + after.length < content.length ? '…' : ''),
  }
}
