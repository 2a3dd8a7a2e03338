import type { NotificationDiagnostics } from '#src/platform/plugins/notices/vemo-notify-ios'

const IOS_SETTINGS = [
  ['alert', '横幅'],
  ['notificationCenter', '通知中心'],
  ['lockScreen', '锁定屏幕'],
  ['sound', '声音'],
] as const

/** What an iPhone's settings will make of a test notification. */
export const diagnosisText = (diagnostics: NotificationDiagnostics): string => {
  const problems =
    diagnostics.authorizationStatus === 'denied'
      ? ['通知权限被拒绝：去 设置 → 通知 → vemo 打开「允许通知」']
      : IOS_SETTINGS.filter(([setting]) => diagnostics[setting] !== 'enabled').map(
          ([, name]) => `${name}被关：设置 → 通知 → vemo → ${name}`,
        )
  return problems.length
    ? `通知已排上，但系统设置有问题：${problems.join('；')}`
    : `系统通知设置正常（已排 ${diagnostics.pendingCount ?? '?'} 条待送达），3 秒后应该弹出，可以先退到桌面或锁屏看看`
}
