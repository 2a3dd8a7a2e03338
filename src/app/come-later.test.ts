import { expect, test } from 'vitest'
import { simulatePhone } from '#dev/phone/simulate-phone'
import type { Runtime } from '#src/runtime/runtime'
import { comeLater } from './come-later'
import { createRuntime } from './create-runtime'
import { lateServices } from './late-services'
import { makeRuntime } from './make-runtime'

test('a call can be stopped while its service is still being loaded', async () => {
  const { askModel } = comeLater(() => new Promise(() => {})).models({} as Runtime)
  const stopping = new AbortController()
  const answer = askModel('', [], '', { signal: stopping.signal })
  stopping.abort(new Error('已停止'))
  await expect(answer).rejects.toThrow('已停止')
})

test('what is stopped once its script is there ends as it likes', async () => {
  const scripts = {
    lateTools: () => ({ come: async () => {} }),
    hostLock: () => ({ keepLockPromise: async (reply: unknown) => reply }),
  }
  const late = comeLater(async () => scripts as never)
  await late.lateTools({} as Runtime).come()
  const signal = AbortSignal.abort()
  expect(await late.hostLock({} as Runtime).keepLockPromise({ text: '晚安' } as never, { signal } as never)).toEqual({
    text: '晚安',
  })
})

test('a turn waits for the tools that come late, also after they could not be loaded', async () => {
  let isOnline = false
  const load = async () => {
    if (!isOnline) throw new Error('暂时打不开')
    return lateServices
  }
  const phone = simulatePhone()
  const rt = makeRuntime(phone, comeLater(load))
  await phone.finish(rt.startUp.ready())
  const context = { roleId: rt.roles.activeRoleId(), conversationId: '', ownChat: true }
  const offered = () => rt.toolList.toolNamesForTurn([{ role: 'user', content: '给点零花钱' }], context)

  await expect(offered()).rejects.toThrow('暂时打不开')
  expect(rt.toolList.listBuiltinTools()).toEqual(createRuntime(phone).toolList.listBuiltinTools())
  isOnline = true
  expect(await Promise.all([offered(), offered()])).toEqual(Array(2).fill(expect.arrayContaining(['transfer_to_user'])))
  expect(rt.joins.tools.map(({ name }) => name)).toEqual(createRuntime(phone).joins.tools.map(({ name }) => name))
})
