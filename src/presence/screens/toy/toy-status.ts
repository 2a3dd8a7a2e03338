import { agent } from '../../../ui/agent'
import { writeText } from '../../../ui/elements'
import { phone } from '../../../ui/phone'
import { toyCellText } from '../../toy/toy-rules'

/** What is followed while the screen itself is not loaded yet. */
export const startToyStatus = (screen: () => Promise<{ tell(notice: string): void }>): void => {
  agent()
    .getToyController()
    .onStatusChange((status) => writeText('home-ble-status', toyCellText(status)))
  phone().events.on('morvik-ble-tool-unsupported', () =>
    screen().then(
      ({ tell }) => tell('当前模型不支持设备控制'),
      () => {},
    ),
  )
}
