import { createRuntime } from '#src/app/create-runtime'
import { createMorvikAgent } from '#src/app/morvik-agent'
import { DB_STORE_KEY, SETTINGS_STORE_KEY } from '#src/runtime/records/records'
import type { SimulatedPhone } from '../simulate-phone'
import type { TestNetwork } from '../test-network'

/** Stored records with 林, who has a model at that address, and 苏, who has none. */
export const recordsWithWriter = (baseUrl: string, settings: object, lin: object, db: object) => {
  const provider = { type: 'openai-compatible', baseUrl, apiKey: 'key', model: 'practice' }
  const profiles = [
    { id: 'lin', character: { name: '林', prompt: '三十岁，修旧书。', ...lin }, provider },
    { id: 'su', character: { name: '苏' } },
  ]
  return { [SETTINGS_STORE_KEY]: { profiles, ...settings }, [DB_STORE_KEY]: db }
}

/** Starts the app with all its jobs but the ratings, which would ask the model. */
export const startReachable = async (phone: SimulatedPhone, network: Pick<TestNetwork, 'pass'>) => {
  const rt = createRuntime(phone)
  rt.ratings.runDueAffectionRatings = async () => ({ ok: true })
  const agent = createMorvikAgent(rt)
  /** The chats that the page was asked for. */
  const opened: unknown[] = []
  phone.events.on('morvik-open-conversation', (detail) => opened.push(detail))
  await network.pass(phone)
  return { rt, phone, agent, opened, texts: () => rt.records.db().messages.map(({ content }) => content) }
}
