import { MINUTE_MS } from '#src/runtime/basics/date-rules'
import { logFailure } from '#src/runtime/log-failure'
import type { Runtime } from '#src/runtime/runtime'
import { conversationsOf, MESSAGES_ARRIVED, RELAY_NOTE_KEY } from '../arrival-rules'

export interface RelayedText {
  id: string
  roleId: string
  content: string
  at: number
}

/**
 * The relay forgets what it hands out. So that is noted in the preferences, which takes an instant,
 * until the large record has been written, which takes a while and may fail.
 */
export interface RelayInbox {
  /** Puts the texts into their chats. A save that fails is tried again until it succeeds. */
  take(texts: RelayedText[]): Promise<void>
  /** Takes what an earlier run of the app could not save; once, and never fails. */
  restore(): Promise<void>
}

export const createRelayInbox = (rt: Runtime): RelayInbox => {
  const { preferences, clock, events } = rt.phone
  let unsaved: RelayedText[] = []
  let restored: Promise<void> | undefined

  const note = (texts: RelayedText[]) => {
    unsaved = texts
    return logFailure('[push-drain]', () =>
      texts.length > 0 ? preferences.set(RELAY_NOTE_KEY, JSON.stringify(texts)) : preferences.remove(RELAY_NOTE_KEY),
    )
  }

  const save = async (texts: RelayedText[]) => {
    try {
      await rt.records.persistDb()
      await note(unsaved.filter((text) => !texts.includes(text)))
    } catch (error) {
      console.warn('[push-drain]', error)
      clock.after(MINUTE_MS, () => save(texts))
    }
  }

  const take: RelayInbox['take'] = async (texts) => {
    if (texts.length === 0) return
    const arrivals = texts
      .filter(({ roleId }) => rt.roles.findRole(roleId))
      .map(({ id, ...text }) => rt.unprompted.add({ ...text, origin: { field: 'id', id } }))
    await note([...unsaved, ...texts])
    await save(texts)
    events.emit(MESSAGES_ARRIVED, { conversationIds: conversationsOf(arrivals) })
  }

  return {
    take,
    restore() {
      restored ??= logFailure('[push-drain]', async () =>
        take(JSON.parse((await preferences.get(RELAY_NOTE_KEY)) ?? '[]')),
      )
      return restored
    },
  }
}
