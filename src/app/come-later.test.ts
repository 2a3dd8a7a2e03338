import { expect, test } from 'vitest'
import { simulatePhone } from '#dev/phone/simulate-phone'
import type { Runtime } from '#src/runtime/runtime'
import { comeLater } from './come-later'
import { createRuntime } from './create-runtime'
import { lateServices } from './late-services'
import { makeRuntime } from './make-runtime'
import { createMorvikAgent } from './morvik-agent'

test('words are stored before anything is there that could answer them, and their answer can be stopped', async () => {
  const phone = simulatePhone()
  const agent = createMorvikAgent(
    makeRuntime(
      phone,
      comeLater(() => new Promise(() => {})),
    ),
  )
  await phone.finish(agent.ready)
  const stopping = new AbortController()
  const answer = agent.chatStream(
    { message: '在吗' },
    { signal: stopping.signal, onConversation: () => stopping.abort(new Error('已停止')) },
  )
  await expect(phone.finish(answer)).rejects.toThrow('已停止')

  const next = createRuntime(phone)
  await phone.finish(next.startUp.ready())
  expect(next.records.db().messages).toMatchObject([{ role: 'user', content: '在吗' }])
})

test('what is stopped once its script is there ends as it likes', async () => {
  const scripts = {
    lateTools: () => ({ come: async () => {} }),
    hostLock: () => ({ keepLockPromise: async (reply: unknown) => reply }),
  }
  const late = comeLater(async () => scripts as never)
  const rt = { lateTools: late.lateTools({} as Runtime) } as Runtime
  await rt.lateTools.come()
  const signal = AbortSignal.abort()
  expect(await late.hostLock(rt).keepLockPromise({ text: '晚安' } as never, { signal } as never)).toEqual({
    text: '晚安',
  })
})

test('whatever comes late finds every tool and every row of the prompt, also after it could not be loaded', async () => {
  let isOnline = false
  const load = async () => {
    if (!isOnline) throw new Error('暂时打不开')
    return lateServices
  }
  const phone = simulatePhone()
  const rt = makeRuntime(phone, comeLater(load))
  await phone.finish(rt.startUp.ready())
  const run = () => rt.turns.runInConversationQueue('', async () => [rt.joins.tools, Object.keys(rt.joins.promptRows)])

  await expect(run()).rejects.toThrow('暂时打不开')
  isOnline = true
  const whole = createRuntime(phone).joins
  const [tools, rows] = (await Promise.all([run(), run()]))[1]!
  expect([(tools as typeof whole.tools).map(({ name }) => name), rows]).toEqual([
    whole.tools.map(({ name }) => name),
    Object.keys(whole.promptRows),
  ])
  expect(whole.tools.length).toBeGreaterThan(50)
})
