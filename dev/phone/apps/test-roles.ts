import type { Answer, Question } from '#dev/services/model/answer'
import { type ChatRequest, readQuestion, streamedReply, wholeReply } from '#dev/services/model/openai'
import { readPersona } from '#dev/services/model/play/people/server-groups'
import type { ChatMessage } from '#src/agent/types'
import type { HttpFetch } from '#src/platform/phone'
import { CARD_QUESTION } from '#src/relations/minors/own-words-rules'
import { DB_STORE_KEY, SETTINGS_STORE_KEY } from '#src/runtime/records/records'
import type { Character } from '#src/runtime/types'
import { createTestRuntime, type TestRuntimeOptions } from './test-runtime'

export interface RolesOptions extends TestRuntimeOptions {
  settings?: object
  lin?: Partial<Character>
  su?: Partial<Character>
  /** Further roles, by their ids. */
  others?: Record<string, Partial<Character>>
  /** Answers at every address but the model's. */
  server?: HttpFetch
}

const START = new Date(2026, 2, 3, 12).getTime()

/** The app at noon, not yet started, with 林 (active) and 苏, and a model that answers without a network. */
export const createWithRoles = ({ settings, lin, su, others = {}, server, ...options }: RolesOptions = {}) => {
  const role = (id: string, name: string, more?: Partial<Character>) => ({
    id,
    createdAt: START,
    character: { name, prompt: `我是${name}本人`, ...more },
    provider: { type: 'deepseek', baseUrl: 'https://model.test/v1', apiKey: 'any', model: id },
  })
  const model = {
    /** For the next requests; without one it says the usual. */
    answers: [] as (Answer | Promise<Answer>)[],
    usual: (_question: Question): Answer => ({ text: '在想你' }),
    asked: [] as Question[],
    /** Which sentences of a persona it takes for the user's. Nobody waits for that answer, so it is none of the above. */
    tellsOfUser: undefined as ((sentence: string) => boolean) | undefined,
    /** Which cards without an age it takes for a child's; asked once for each role, and none of the above either. */
    isChilds: (_card: string): Answer | Promise<Answer> => ({ text: '3' }),
  }
  const http = async (url: string, init?: RequestInit) => {
    if (server && !url.startsWith('https://model.test/')) return server(url, init)
    const request: ChatRequest = JSON.parse(String(init?.body))
    const reading = readPersona(readQuestion(request), model.tellsOfUser)
    if (reading !== undefined) return Response.json(wholeReply(request, { text: reading }))
    const question = readQuestion(request)
    const ofCard = question.system === CARD_QUESTION
    if (!ofCard) model.asked.push(question)
    const answer = await (ofCard ? model.isChilds(question.message) : (model.answers.shift() ?? model.usual(question)))
    if (answer.error) return Response.json({ error: answer.error }, { status: answer.error.status })
    if (!request.stream) return Response.json(wholeReply(request, answer))
    const events = [...streamedReply(request, answer)].map((event) => `data: ${JSON.stringify(event)}\n\n`)
    return new Response(`${events.join('')}data: [DONE]\n\n`, { headers: { 'Content-Type': 'text/event-stream' } })
  }
  const stored = {
    [SETTINGS_STORE_KEY]: {
      profiles: [
        role('lin', '林', lin),
        role('su', '苏', su),
        ...Object.entries(others).map(([id, more]) => role(id, id, more)),
      ],
      activeProfileId: 'lin',
      userProfile: { name: '小满' },
      messageTimestamps: false,
      settingsMigrationVersion: 3,
      ...settings,
    },
  }
  const { rt, phone } = createTestRuntime({ now: START, answers: { http }, stored, ...options })

  return {
    rt,
    phone,
    model,
    /** Lets the model wait with its next answer until the test gives it. */
    holdAnswer() {
      let give = (_answer: Answer) => {}
      model.answers.push(new Promise((resolve) => (give = resolve)))
      return (answer: Answer) => give(answer)
    },
    /** The user says that to the role, in its newest chat, and is answered. */
    async chat(roleId: string, message = '在吗') {
      await phone.finish(rt.roles.switchProfile(roleId))
      const conversationId = rt.conversations.latestConversation(roleId)?.id
      await phone.finish(rt.turns.chatStream({ conversationId, message }))
    },
    /** What has reached the phone's storage of the role's chats: labels of events, words of the rest. */
    async storedLines(roleId: string) {
      const { text } = await rt.largeStore.getText(DB_STORE_KEY)
      const messages: ChatMessage[] = text ? JSON.parse(text).messages : []
      return messages.filter(({ characterId }) => characterId === roleId).map((one) => one.eventLabel ?? one.content)
    },
  }
}

export const startWithRoles = async (options?: RolesOptions) => {
  const app = createWithRoles(options)
  await app.phone.finish(app.rt.startUp.ready())
  return app
}
