import type { Settings } from '#src/runtime/types'
import { agent } from '#src/ui/agent'
import { tellIfClosed } from '#src/ui/closed-door'
import { settings } from '#src/ui/controls/setting-rows'
import { ask } from '#src/ui/overlays/dialog'

export const saveToySettings = (patch: Partial<Settings['bleDevice']>): Promise<unknown> =>
  agent()
    .saveSettings({ bleDevice: { ...settings().bleDevice, ...patch } })
    .catch((error) => console.warn('[ble-ui] 保存全局设备配置失败', error))

const ADULTS_ONLY = {
  title: '「身体层」是成人向功能（18+）',
  note: '这里连接和控制蓝牙情趣玩具。点击"确定"表示你已年满 18 岁。',
  yes: '确定',
  no: '取消',
}

/** A yes is not stored as the confirmation of the desire meter: that would switch the meter on as well. */
export const admitToToy = async (): Promise<boolean> => {
  const { activeProfileId, desireAdultConfirmed, bleDevice } = settings()
  if (agent().isWithMinor(activeProfileId)) {
    // Nothing may run behind a screen that does not open.
    agent().getToyController().heedRecords()
    await tellIfClosed(activeProfileId, '身体层只给成年人')
    return false
  }
  if (desireAdultConfirmed || bleDevice.adultConfirmed) return true
  if (!(await ask(ADULTS_ONLY))) return false
  void saveToySettings({ adultConfirmed: true })
  return true
}

export const allowRoleControl = async (on: boolean): Promise<void> => {
  const toy = agent().getToyController()
  // A stop that fails shows in the status, and is tried again.
  if (!on && toy.status().controlSource === 'ai') toy.stop().catch(() => {})
  await saveToySettings({ aiControlEnabled: on })
}
