import { bareAddress } from '#src/runtime/basics/text-rules'
import { agent } from '#src/ui/agent'
import { isHttps } from '../../server/server-rules'

// What the buttons of the section do. Each answers the words for its status line, and none fails.

export interface BackendForm {
  address: string
  code: string
  calls: boolean
}

export const storedBackend = () => agent().getSettings().offlinePush ?? {}

/** After a code that was refused the backend that worked so far goes on. */
const resumeBackend = async () => {
  await agent().saveSettings({ offlinePush: { ...storedBackend(), enabled: true } })
  await agent().syncProactivePushState()
}

const notConnected = ({ message }: Error) => `连接未完成：${message}`

export const enableBackend = async (
  form: BackendForm,
  progress: { tell(status: string): void; codeUsed(): void },
): Promise<string> => {
  const address = bareAddress(form.address)
  const code = form.code.trim()
  if (!isHttps(address)) return '请填写 HTTPS 服务地址'
  try {
    const { enabled, endpoint, accessKey } = storedBackend()
    if (!code && !(accessKey && bareAddress(endpoint) === address)) throw new Error('请填写一次性激活码')
    if (code) {
      progress.tell('正在激活…')
      if (enabled) await agent().disableOfflinePush()
      await agent()
        .activateOfflinePush(address, code)
        .catch(async (error) => {
          if (enabled) await resumeBackend().catch(() => {})
          throw error
        })
      // The code is spent. When a later step fails, the next try must go on without it.
      progress.codeUsed()
    }
    progress.tell('正在检查连接…')
    await agent().offlinePushRequest('/pending')
    progress.tell('正在注册通知…')
    const registration = await agent().registerPushNotifications()
    if (!registration.ok) throw new Error(registration.reason || '通知注册失败')
    await agent().saveSettings({ offlinePush: { ...storedBackend(), enabled: true, calls: form.calls } })
    await agent().syncProactivePushState()
    return '已激活：后台消息与心痕已连接，可以锁屏测试通知。'
  } catch (error) {
    return notConnected(error as Error)
  }
}

export const checkBackend = (): Promise<string> =>
  agent()
    .syncProactivePushState()
    .then(() => '私人后台已连接。', notConnected)

export const testBackend = async (kind: 'message' | 'call'): Promise<string> => {
  try {
    if (!agent().offlinePushConfigured()) throw new Error('请先启用私人后台')
    await agent().syncProactivePushState()
    await agent().offlinePushRequest('/test', { kind, characterId: agent().getSettings().activeProfileId })
    return kind === 'call' ? '测试已排期，现在可以锁屏，约15秒后来电。' : '测试已排期，现在可以锁屏，约15秒后收到通知。'
  } catch (error) {
    return `测试未完成：${(error as Error).message}`
  }
}

export const disableBackend = (): Promise<string> =>
  agent()
    .disableOfflinePush()
    .then(
      () => '服务端已停止排期。',
      ({ message }: Error) => `尚未停用成功：${message}，请联网后重试`,
    )
