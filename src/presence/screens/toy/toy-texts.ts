import { DEFAULT_TOY_NAME, type ScannedDevice, type ToyReason, type ToyStatus } from '../../toy/toy-rules'

const REASONS: Record<ToyReason, string> = {
  'auto-stop-timeout': '已连续运行 10 分钟，自动停止',
  'background-auto-stop': '切到后台，已自动停止',
  'device-lost': '设备已断开连接',
  'manual-stop': '已停止（15 秒内 AI 无法重新启动）',
  'ai-duration-elapsed': 'AI 控制到时，已自动归零',
}

export const statusLine = ({ status, reason, deviceName, error }: ToyStatus): string =>
  reason
    ? REASONS[reason]
    : {
        idle: '未连接',
        scanning: '正在扫描…',
        connecting: '正在连接…',
        connected: `已连接：${deviceName || DEFAULT_TOY_NAME}`,
        disconnected: '已断开',
        error: `出错：${error || '未知错误'}`,
      }[status]

export const scanEndLine = (found: ScannedDevice[]): string => {
  const targets = found.filter(({ isTarget }) => isTarget).length
  return targets ? `扫描完成，找到 ${targets} 台目标设备。` : '未扫描到设备，请确认设备已开机且未被其他应用连接。'
}

export const noDevicesLine = (showAll: boolean): string =>
  showAll
    ? '还没有扫描到任何蓝牙设备，点击上面的“扫描设备”。'
    : '还没有扫描到目标设备。可以打开“显示全部设备”看看附近广播了哪些蓝牙设备，帮助排查。'
