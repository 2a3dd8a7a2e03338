import { agent } from '#src/ui/agent'
import { writeText } from '#src/ui/elements'
import { ask } from '#src/ui/overlays/dialog'
import { phone } from '#src/ui/phone'
import { toyCellText } from '../../toy/toy-rules'

const LEFT_RUNNING = {
  title: '设备可能还在运行',
  note: '连接断开前没能让它停下。如果它还在动，请用设备上的按键关掉。',
  yes: '知道了',
}

/** What is followed while the screen itself is not loaded yet. */
export const startToyStatus = (screen: () => Promise<{ tell(notice: string): void }>): void => {
  let warned = false
  agent()
    .getToyController()
    .onStatusChange((status) => {
      writeText('home-ble-status', toyCellText(status))
      if (status.leftRunning && !warned) void ask(LEFT_RUNNING)
      warned = Boolean(status.leftRunning)
    })
  phone().events.on('morvik-ble-tool-unsupported', () =>
    screen().then(
      ({ tell }) => tell('当前模型不支持设备控制'),
      () => {},
    ),
  )
}
