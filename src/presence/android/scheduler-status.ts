import type { NativeProactiveStatus } from '#src/platform/plugins/notices/vemo-proactive'
import { shortDateTime } from '#src/runtime/basics/date-rules'
import type { Character, Settings } from '#src/runtime/types'
import { inQuietHours, pastSleepWindow } from '../sleep-rules'

const ERROR_TEXTS: [code: RegExp, text: string][] = [
  [/^model_or_network_failed$/, '模型或网络暂时不可用'],
  [/^timeout$/, '模型响应超时'],
  [/^http_401$/, '模型 API Key 未通过验证'],
  [/^http_403$/, '模型访问被拒绝'],
  [/^http_404$/, '模型或接口地址不可用'],
  [/^http_429$/, '模型服务限流'],
  [/^http_5\d\d$/, '模型服务暂时不可用'],
  [/^empty_output$/, '模型返回了空消息'],
  [/^invalid_output$/, '模型回复格式未能识别'],
  [/^network$/, '网络暂时不可用'],
  [/^storage(_failed)?$/, '主动消息保存暂时失败'],
  [/^schedule(_failed)?$/, '后台排期暂时失败'],
  [/^cancelled$/, '上次后台检查被系统中断'],
]

const errorText = (code: string): string => ERROR_TEXTS.find(([known]) => known.test(code))?.[1] ?? '上次检查未完成'

export interface ProactiveStatusView {
  summary: string
  profiles: { id: string; name: string; text: string }[]
  warnings: string[]
}

export const proactiveStatusText = (
  status: NativeProactiveStatus,
  settings: Settings,
  now: number,
): ProactiveStatusView => {
  const roleText = (
    { pending, enabled, retryAt, nextAt, error }: NativeProactiveStatus['profiles'][number],
    character?: Character,
  ): string => {
    if (pending) return '已有主动消息，等待领取'
    if (character?.proactiveEnabled === false) return '已关闭主动消息'
    if (character?.dormant) return '角色休眠中'
    if (character?.userBlocked) return '已暂停与用户互动'
    if (!enabled) return '模型配置不完整，请检查角色接入设置'
    if (inQuietHours(settings, now)) return '目前处于不打扰时段，结束后检查'
    if (retryAt > now) return `${errorText(error)}，${shortDateTime(retryAt)} 后重试`
    // Nobody writes while the user sleeps.
    return nextAt > now ? `预计触发：${shortDateTime(pastSleepWindow(settings, nextAt))}` : '已到触发时间，等待检查'
  }
  const someEnabled = status.profiles.some(({ enabled }) => enabled)
  const summary = (): string => {
    if (status.running) return '正在检查主动消息'
    if (status.lastError) return `${errorText(status.lastError)}，稍后会重试`
    return someEnabled ? '主动消息已开启' : '暂无可触发主动消息的角色'
  }
  return {
    summary: summary(),
    profiles: status.profiles.map((profile) => {
      const character = settings.profiles.find(({ id }) => id === profile.id)?.character
      return { id: profile.id, name: character?.name.trim() || 'TA', text: roleText(profile, character) }
    }),
    warnings: [
      someEnabled && status.scheduled === false ? '后台排期尚未建立，回到应用时仍会检查' : '',
      status.notificationsEnabled === false ? '系统通知未开启；回到应用后仍可领取已生成的消息' : '',
      status.backgroundRestricted ? '系统限制了后台运行，锁屏送达可能延迟' : '',
    ].filter(Boolean),
  }
}
