import type { Runtime } from '#src/runtime/runtime'
import { arrivedWords, conversationsOf } from '../arrival-rules'
import { mayReachUser } from '../unprompted/proactive-rules'
import type { UnpromptedText } from '../unprompted/unprompted'

/**
 * Stores what scheduler or server has written, and tells the screens; answers how many messages are new.
 * Texts of roles that may not reach the user are dropped. Afterwards all of them may be acknowledged.
 */
export const storeDelivered = async (rt: Runtime, texts: UnpromptedText[]): Promise<number> => {
  const arrivals = await rt.unprompted.deliver(
    texts
      .filter(({ roleId }) => mayReachUser(rt.roles.findRole(roleId)))
      .map((text) => ({ ...text, content: arrivedWords(text.content, rt.roles.profileName(text.roleId)) }))
      .filter(({ content }) => content),
  )
  const conversationIds = conversationsOf(arrivals)
  if (conversationIds.length > 0) rt.phone.events.emit('vemo-android-proactive-delivered', { conversationIds })
  return arrivals.filter(({ isNew }) => isNew).length
}
