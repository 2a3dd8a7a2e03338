import { clampLockMinutes } from '#src/agent/lock/host-lock-rules'
import { sanitizeAppNames } from '#src/agent/lock/lock-intent-rules'
import { inputSchema, type LocalTool, NO_INPUT } from '#src/agent/tools/local-tool-rules'
import { cutText } from '#src/runtime/basics/text-rules'
import { listOf, numberOf, textOf } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'

const LASTS =
  '锁定不会自己到期，你也不能定时解开。TA 说了锁多久、锁到几点，就如实告诉 TA：到时候跟你说“解锁”，或者自己在「我的 → App 锁定」里点“立即解锁全部”。'

export const createLockTools = (rt: Runtime): LocalTool[] => {
  const isSwitchedOn = () => rt.records.settings().appLock.aiLockEnabled

  const controllerOr = (missing: string) => {
    const controller = rt.controllers.appLock()
    if (!controller) throw new Error(missing)
    return controller
  }

  /** Asked before a lock only: nothing stands in the way of an unlock. The switch may have moved during the reply. */
  const requireRightToLock = (roleId: string) => {
    const reason = isSwitchedOn() ? rt.roles.autonomyBlockedReason(roleId) : '「允许 AI 锁定 App」开关尚未开启'
    if (reason) throw new Error(reason)
  }

  const together = {
    inTurn: 'always',
    listedWhenDenied: true,
    // "每次锁定/解锁前都问我一下" is stored as the permission of `lock_apps`, and speaks for every lock.
    permission: (stored) => (stored === 'allow' && rt.records.settings().tools.lock_apps === 'ask' ? 'ask' : stored),
    offered() {
      const controller = rt.controllers.appLock()
      return isSwitchedOn() && Boolean(controller?.isAvailable() || controller?.isReady())
    },
  } satisfies Partial<LocalTool>

  return [
    {
      ...together,
      name: 'lock_apps',
      title: '锁定/解锁 App',
      // A jealous role locks an app without the leave; that lock, too, can be lifted in the chat.
      offered: () => together.offered() || rt.appLock.getAppLockStatus().lockedApps.length > 0,
      textsFor: () =>
        isSwitchedOn()
          ? {}
          : { title: '解锁 App', description: '解开用户手机上所有被锁定的 App：appNames 传空数组。你不能锁定 App。' },
      description:
        '锁定用户手机上一个或多个已安装的 App：一打开就会被送回桌面，直到解锁，不会自己到期。传空数组则全部解锁。只能填真实的 App 名称；“熄屏/锁屏/关机/桌面/系统设置”这类系统动作不是 App，绝不能传入，也绝不能声称锁住了它们。返回结果会如实说明是否生效；没有明确成功，就不要告诉用户已经锁上。',
      inputSchema: inputSchema(
        {
          appNames: {
            type: 'array',
            items: { type: 'string' },
            description: '要锁定的 App，例如 ["抖音", "微博"]；空数组表示全部解锁',
          },
        },
        ['appNames'],
      ),
      needs: ['appNames'],
      async run(input, { roleId }) {
        const controller = controllerOr('App 锁定未就绪')
        // A model that sends one bare name wants it locked, not everything unlocked.
        const asked = typeof input.appNames === 'string' ? [input.appNames] : input.appNames
        const { appNames, rejected } = sanitizeAppNames(asked)
        if (listOf(asked).length && !appNames.length) {
          throw new Error(`“${rejected.join('、')}”是系统动作，不是可锁定的 App`)
        }
        if (appNames.length) requireRightToLock(roleId)
        const answer = await controller.setLockedApps(appNames)
        const told = { ...answer, ...(appNames.length > 0 && answer.ok !== false && { note: LASTS }) }
        if (!rejected.length) return told
        const skipped = [...listOf(answer.skipped), ...rejected.map((name) => `${name}（系统动作，不是 App）`)]
        return { ...told, skipped }
      },
    },
    {
      ...together,
      name: 'lock_conversation',
      title: '把对话锁定在主屏幕',
      description:
        '把用户留在和你的对话里若干分钟：这期间 TA 一切到别的 App（包括桌面）就会被立刻拉回来，只能和你说话。时间一到自动解除，最长 120 分钟；用户随时可以用“立即解锁全部”按钮解除。你可以按自己的人设和眼前的情境主动使用。TA 只说“把我锁起来”，多半是情话；拿不准是不是真要锁手机，先问一句。返回结果会如实说明是否生效；没有明确成功，就不要说已经锁上。',
      inputSchema: inputSchema(
        {
          minutes: { type: 'number', description: '锁定多少分钟，1-120' },
          reason: { type: 'string', description: '给用户看的原因，例如“陪我把话说完”' },
        },
        ['minutes'],
      ),
      async run(input, { roleId }) {
        requireRightToLock(roleId)
        const minutes = clampLockMinutes(numberOf(input.minutes) || 30)
        return controllerOr('对话锁定未就绪').lockConversation(minutes, cutText(textOf(input.reason), 100), roleId)
      },
    },
    {
      ...together,
      name: 'unlock_conversation',
      title: '解除对话锁定',
      description: '提前解除用 lock_conversation 设下的对话锁定：用户求情、道歉，或者你自己心软了的时候用。',
      inputSchema: NO_INPUT,
      run: async () => controllerOr('对话锁定未就绪').unlockConversation(),
    },
  ]
}
