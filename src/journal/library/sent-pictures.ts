import type { ChatMessage } from '#src/agent/types'

/**
 * Finds the messages in which the user sent a picture. Every turn on the iPhone asks for them, so only
 * the messages behind the part of the list that is still the same are read.
 */
export const createSentPictures = () => {
  let seen: readonly ChatMessage[] = []
  let places: number[] = []

  return (messages: readonly ChatMessage[]): ChatMessage[] => {
    if (messages !== seen) {
      let same = 0
      while (same < seen.length && seen[same] === messages[same]) same += 1
      places = places.filter((at) => at < same)
      for (let at = same; at < messages.length; at += 1) {
        const { image, role, event } = messages[at]!
        if (image && role === 'user' && !event) places.push(at)
      }
      seen = messages
    }
    return places.map((at) => messages[at]!)
  }
}
