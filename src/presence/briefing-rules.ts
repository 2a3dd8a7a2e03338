import type { ChatMessage } from '#src/agent/types'
import type { Settings } from '#src/runtime/types'

// What every scheduler outside the page is told: the phone's own, the iPhone's backend and the older relay.

export const hoursBetweenMessages = ({ messageMinHours, messageMaxHours }: Settings['proactive']) => ({
  minH: messageMinHours || 4,
  maxH: messageMaxHours || 8,
})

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
    if (!words || words.length === count || message.event || !['user', 'assistant'].includes(message.role)) continue
    if (words.unshift(message) === count) open -= 1
  }
  return found
}
