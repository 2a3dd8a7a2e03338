import { SERVER_PUSHES, serverAddress } from '#src/presence/server/server-rules'
import { wakeDailyLimit } from '#src/presence/server/wake-rules'
import type { Settings, SettingsPatch } from '#src/runtime/types'
import { agent } from '#src/ui/agent'
import { selectElement, writeAttribute, writeText } from '#src/ui/elements'
import { ask } from '#src/ui/overlays/dialog'
import { showToast } from '#src/ui/overlays/toast'
import { isAndroid } from '#src/ui/web-view/platform'

export interface ServerPushForm {
  fill(settings: Settings): void
  read(): Pick<Settings, 'serverPush'> & Pick<SettingsPatch, 'serverWake' | 'possessSleep'>
  /** The form was saved: starts or stops push, and tells how that went. */
  apply(): Promise<void>
}

const STATUS = 'cfg-server-push-status'
const CONNECTING = '正在连接服务器…'
const NOT_REGISTERED = '服务端推送注册失败，已退回本机主动消息'

const field = (name: string) => selectElement<HTMLInputElement>(`#cfg-server-push-${name}`)!

const statusText = (): string => {
  const { enabled, active } = agent().serverPushStatus()
  if (!enabled) return ''
  if (!isAndroid()) return '已启用；推送只在安卓应用里送达。'
  return [active ? SERVER_PUSHES : `${NOT_REGISTERED}。`, agent().serverWakeStatus().line].join('\n').trim()
}

const obtainServerToken = async () => {
  const again = { title: '重新获取令牌', yes: '继续', no: '取消' }
  const note = '已经有令牌了，重新获取会换成新的身份（好友和推送要重新绑定）。继续吗？'
  if (field('token').value.trim() && !(await ask({ ...again, note }))) return
  const baseUrl = serverAddress(field('url').value)
  field('obtain').disabled = true
  writeText('cfg-server-push-obtain-status', CONNECTING)
  const login = await agent().registerServerCredential({ baseUrl })
  field('obtain').disabled = false
  writeText(
    'cfg-server-push-obtain-status',
    login.ok ? '已获取令牌（只存在本机）。记得点下方「保存」。' : login.message,
  )
  if (!login.ok) return
  field('url').value = baseUrl
  field('token').value = login.token
  field('enabled').checked = true
}

const applyPush = async (isSwitched: boolean) => {
  const push = await agent().applyServerPushToggle()
  if (!push.ok) showToast(push.reason || NOT_REGISTERED)
  else if (isSwitched) showToast(push.active ? '服务端推送已启用' : '已关闭服务端推送，本机主动消息恢复')
  const wake = await agent().syncServerWakeSettings()
  if (push.ok && !wake.ok && wake.reason !== 'disabled') showToast(agent().serverWakeStatus().line)
}

/** The companion server's section of the role's form. Push, and all that concerns it, is Android's. */
export const createServerPushForm = (): ServerPushForm => {
  for (const part of ['login', 'wake']) writeAttribute(field(part), 'hidden', isAndroid() ? null : '')
  field('obtain').addEventListener('click', obtainServerToken)
  let wasEnabled = false
  let applying = 0
  const showStatus = () => writeText(STATUS, applying > 0 ? CONNECTING : statusText())

  return {
    fill({ serverPush, serverWake, possessSleep }) {
      wasEnabled = field('enabled').checked = serverPush.enabled
      field('url').value = serverPush.baseUrl
      field('token').value = serverPush.token
      field('preview').checked = serverPush.showPreview
      field('daily').value = `${wakeDailyLimit(serverWake.dailyLimit, 6)}`
      // A time field takes "07:30" but not "7:30".
      field('quiet-start').value = (possessSleep.start || '23:00').padStart(5, '0')
      field('quiet-end').value = (possessSleep.end || '08:00').padStart(5, '0')
      writeText('cfg-server-push-obtain-status', '')
      showStatus()
    },

    read() {
      const serverPush = {
        enabled: field('enabled').checked,
        baseUrl: serverAddress(field('url').value),
        token: field('token').value.trim(),
        showPreview: field('preview').checked,
      }
      if (!isAndroid()) return { serverPush }
      const [start, end] = [field('quiet-start').value, field('quiet-end').value]
      const times = start || end ? { start: start || '23:00', end: end || '08:00' } : {}
      return {
        serverPush,
        serverWake: { dailyLimit: wakeDailyLimit(field('daily').value, 6) },
        possessSleep: { ...agent().getSettings().possessSleep, ...times },
      }
    },

    async apply() {
      if (!isAndroid()) return
      applying += 1
      await applyPush(wasEnabled !== agent().serverPushStatus().enabled).finally(() => {
        applying -= 1
        showStatus()
      })
    },
  }
}
