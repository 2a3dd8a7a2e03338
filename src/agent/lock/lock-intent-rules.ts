import { lastUserText } from '../tools/turn-choice-rules'
import type { CallMessage, ToolRequest } from '../types'
import { clampLockMinutes } from './host-lock-rules'
import { appNameKey, readLockObject } from './lock-object-rules'

const LOCK_VERB = '(?:解锁|解除锁定|取消锁定|停止锁定|锁定|锁上|锁住|锁一下|锁掉|锁起来|锁)'
const UNLOCK = '(?:解锁|(?:解除|取消|停止).{0,6}锁定|解开|放开)'
const MOVED_TO_ACT = '现在|马上|立刻|赶紧|直接|重新|再'

const unlock = new RegExp(UNLOCK)
const refusedUnlock = new RegExp(
  `(?:不要|别|不用|不必|禁止|不许|不准)(?:再|先|给我|帮我|替我|现在)?(?:[把将][^，,。！!？?]{1,12}?)?${UNLOCK}`,
  'g',
)
const refusedLock = /(?:不要|别|不用|不必|禁止).{0,8}锁/

const requestWord = new RegExp(
  `(?:请|麻烦|帮我|替我|给我|我要你|我命令你|${MOVED_TO_ACT}|能不能|能否|可以不可以|可不可以).{0,24}${LOCK_VERB}`,
)
const otherCues = [
  new RegExp(`^(?:请|麻烦|${MOVED_TO_ACT})?${LOCK_VERB}`),
  new RegExp(`^(?:请|麻烦)?[把将].{1,40}${LOCK_VERB}`),
  /^你.{0,26}(?:锁一下|锁上|锁住|锁定一下|解锁|解除锁定|取消锁定)/,
  // "妈妈把我手机锁了！" tells what happened.
  new RegExp(`${LOCK_VERB}(?:.{0,12}(?:一下|吧|好吗|行吗|可以吗)|(?:.{0,11}[^了])?[！!])$`),
]
const questionOrStory = /^(?:为什么|怎么会|如何|怎么才能|怎么设置|解释|介绍|告诉我|我想知道|刚才|刚刚|之前|上次)/

const DIGITS: Record<string, number> = { 一: 1, 二: 2, 两: 2, 三: 3, 四: 4, 五: 5, 六: 6, 七: 7, 八: 8, 九: 9 }

/** 二十五 is 25, 一百零五 is 105; anything that is no numeral is 0. */
export const parseChineseNumber = (numeral: string): number => {
  for (const [mark, worth] of [
    ['百', 100],
    ['十', 10],
  ] as const) {
    const [before, after] = numeral.split(mark)
    if (after === undefined) continue
    return (before ? (DIGITS[before] ?? 0) : 1) * worth + parseChineseNumber(after.replace(/^零/, ''))
  }
  return DIGITS[numeral] ?? 0
}

/** How long the user wants the lock to last; 30 minutes when nothing is said. */
export const lockMinutes = (text: string): number => {
  const digits = text.match(/(\d+(?:\.\d+)?)\s*(个?小时|分)/)
  const numeral = digits ?? text.match(/([零一二两三四五六七八九十百]+)\s*(个?小时|分)/)
  if (!numeral) return 30
  const [, written = '', unit = ''] = numeral
  const count = digits ? Number(written) : parseChineseNumber(written)
  return clampLockMinutes(unit === '分' ? count : count * 60)
}

/** System actions and screens: nothing that an app lock could lock. */
const SYSTEM_LOCK_TARGETS = new Set(
  (
    '熄屏 锁屏 锁定屏幕 屏幕锁定 关闭屏幕 关屏 屏幕关闭 关机 重启 系统界面 通知栏 紧急呼叫 桌面 主屏 设置 系统设置 ' +
    'screenoff screenlock lockscreen shutdown reboot systemui'
  ).split(' '),
)

/**
 * Where locks are lifted, and how to call for help. With this app locked, and the phone's settings too, the user
 * would have no way out. On some phones the list of contacts is the same app as the telephone.
 */
const WAYS_OUT =
  /^(?:app\.)?vemo|^(?:手机设置|設定|无障碍|(?:[拨打]打?)?电话|電話|拨号|撥號|通话|通讯录|联系人|聯絡人)|^(?:com\..*\.)?(?:settings|phone|dialer|incallui|contacts)$/

/** The apps that may be locked, each once, and what was asked for beyond them; at most 8 of each. */
export const sanitizeAppNames = (names: unknown): { appNames: string[]; rejected: string[] } => {
  const apps = new Map<string, string>()
  const rejected: string[] = []
  for (const entry of Array.isArray(names) ? names : []) {
    const name = String(entry ?? '')
      .replace(/[“”《》"']/g, '')
      .trim()
    const key = appNameKey(name)
    if (SYSTEM_LOCK_TARGETS.has(key) || WAYS_OUT.test(key)) rejected.push(name)
    else if (name && !apps.has(key)) apps.set(key, name)
  }
  return { appNames: [...apps.values()].slice(0, 8), rejected: rejected.slice(0, 8) }
}

/** The lock or unlock that the user's last message plainly asks for. Only what is locked can be unlocked. */
export const detectLockIntent = (messages: CallMessage[], lockedApps: string[]): ToolRequest | null => {
  const said = lastUserText(messages)
  if (!said.includes('锁') || said.length > 300) return null

  // "不许解锁" asks for nothing: neither for an unlock nor, with its "锁", for a lock.
  const text = said.replace(refusedUnlock, '')
  const unlocks = unlock.test(text)
  if (!unlocks && refusedLock.test(said)) return null

  const asked = requestWord.test(text)
  if (!asked && (questionOrStory.test(text) || !otherCues.some((cue) => cue.test(text)))) return null

  const { chat, apps, everything } = readLockObject(text, unlocks, lockedApps)
  if (unlocks) {
    if (chat || (everything && !lockedApps.length)) return { name: 'unlock_conversation', args: {} }
    return lockedApps.length && (everything || apps.length) ? { name: 'lock_apps', args: { appNames: [] } } : null
  }
  if (chat) {
    const args = { minutes: lockMinutes(text), reason: '用户明确要求锁定当前对话' }
    return { name: 'lock_conversation', args }
  }
  const { appNames } = sanitizeAppNames(apps)
  return appNames.length ? { name: 'lock_apps', args: { appNames } } : null
}
