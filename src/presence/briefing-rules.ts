import type { ChatMessage } from '#src/agent/types'
import type { Settings } from '#src/runtime/types'

// What every scheduler outside the page is told: the phone's own, the iPhone's backend and the older relay.

export const hoursBetweenMessages = ({ messageMinHours, messageMaxHours }: Settings['proactive']) => ({
  minH: messageMinHours || 4,
  maxH: messageMaxHours || 8,
})

/** Some services refuse empty messages. A role would copy a note for its own picture, so that one is left out. */
const inWords = (message: ChatMessage): ChatMessage | undefined => {
  const { role, content, image } = message
  if (role === 'user') return content || !image ? message : { ...message, content: '[图片]' }
  return role === 'assistant' && content ? message : undefined
}

/** The last things said under each key, oldest first. One walk from the end: this runs after every save. */
export const lastWords = (
  messages: readonly ChatMessage[],
  count: number,
  keys: string[],
  keyOf: (message: ChatMessage) => string | undefined,
): Map<string | undefined, ChatMessage[]> => {
  const found = new Map<string | undefined, ChatMessage[]>(keys.map((key) => [key, []]))
  for (let at = messages.length - 1, open = found.size; at >= 0 && open > 0; at--) {
    const message = messages[at]!
    const words = found.get(keyOf(message))
    if (!words || words.length === count || message.event) continue
    const said = inWords(message)
    if (said && words.unshift(said) === count) open -= 1
  }
  return found
}
