import type { Settings } from '../../../runtime/types'
import { agent } from '../../../ui/agent'
import { ask } from '../../../ui/dialog'
import { settings } from '../switches/rows'

export const saveToySettings = (patch: Partial<Settings['bleDevice']>): Promise<unknown> =>
  agent()
    .saveSettings({ bleDevice: { ...settings().bleDevice, ...patch } })
    .catch((error) => console.warn('[ble-ui] 保存全局设备配置失败', error))

const ADULTS_ONLY = {
  title: '这是成人向功能（18+）',
  note: '你或角色被描述为未成年时，TA 不会得到这个能力。\n\n点击"确定"表示你已年满 18 岁。',
  yes: '确定',
  no: '取消',
}

/** A yes is not stored as the confirmation of the desire meter: that would switch the meter on as well. */
export const allowRoleControl = async (on: boolean): Promise<void> => {
  if (on && !settings().desireAdultConfirmed && !(await ask(ADULTS_ONLY))) return
  const toy = agent().getToyController()
  // A stop that fails shows in the status, and is tried again.
  if (!on && toy.status().controlSource === 'ai') toy.stop().catch(() => {})
  await saveToySettings({ aiControlEnabled: on })
}
