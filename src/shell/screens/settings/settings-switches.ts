import { html, nothing, render, type TemplateResult } from 'lit-html'
import { clamp, numberOf } from '#src/runtime/basics/value-rules'
import type { Settings } from '#src/runtime/types'
import { agent } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import { closedNoteHtml } from '#src/ui/closed-door'
import {
  type FieldSetting,
  numberRow,
  optionsHtml,
  type SwitchRow,
  saveField,
  settings,
  switchRow,
} from '#src/ui/controls/setting-rows'
import { selectElement } from '#src/ui/elements'
import { icon } from '#src/ui/icons/icon'
import type { IconName } from '#src/ui/icons/names'
import { onOverlaysChanged } from '#src/ui/overlays/overlays'
import { showToast } from '#src/ui/overlays/toast'
import { pages } from '#src/ui/pages'
import { phone } from '#src/ui/phone'
import { isAndroid, isIos, isNativeApp } from '#src/ui/web-view/platform'
import { confirmDesireAdult } from './adult-confirmation'
import { voiceEarRows } from './voice-ear-rows'

const ASK_PERMISSION_MS = 4000

type Flag = { [Name in keyof Settings]-?: Settings[Name] extends boolean ? Name : never }[keyof Settings]

/** A switch that is one field of the settings. */
const flag = (name: Flag, toldOn: string, toldOff: string) => ({
  isOn: () => settings()[name],
  save: (on: boolean) => agent().saveSettings({ [name]: on }),
  told: (on: boolean) => (on ? toldOn : toldOff),
})

const onAndroid = (note: string): string => (isAndroid() ? note : '只在安卓 App 里生效')

const crossChat: SwitchRow = {
  id: 'cross-chat-toggle',
  icon: 'eye',
  label: '跨角色可见',
  note: 'TA 可以翻看你和其他角色的聊天',
  ...flag('crossCharacterChatVisible', '已允许 AI 查看跨角色聊天记录', '已关闭跨角色聊天可见'),
}

const phoneFlag = flag('aiPhoneEnabled', 'AI 小手机已打开', 'AI 小手机已关闭')

const aiPhone: SwitchRow = {
  id: 'ai-phone-toggle',
  label: '启用 AI 小手机',
  note: '每个角色有一部自己的手机',
  ...phoneFlag,
  save: (aiPhoneEnabled) => agent().saveSettings({ aiPhoneEnabled }).then(pages.refreshVemoHome),
}

const aiFriendChats: SwitchRow = {
  id: 'ai-friend-auto-chat-toggle',
  label: '允许 AI 自动加好友、私下聊天',
  note: '在群聊或朋友圈里认识之后',
  ...flag(
    'aiFriendAutoChatEnabled',
    'AI 现在可以自动加好友、私下聊天',
    '已停止 AI 自动加好友和私下聊天；小手机仍可正常使用',
  ),
}

const chatCooldown: FieldSetting = {
  value: () => settings().aiPhoneCooldownHours,
  async save(entered) {
    await agent().saveSettings({ aiPhoneCooldownHours: clamp(numberOf(entered) || 6, 1, 168) })
    showToast(phoneFlag.told(phoneFlag.isOn()))
  },
}

const talkSwitches = (): SwitchRow[] => [
  {
    id: 'msg-stamp-toggle',
    label: '消息时间戳',
    note: 'TA 知道每条消息是几点发的',
    ...flag(
      'messageTimestamps',
      '已打开消息时间戳：TA 能看到你每条消息是几点发的',
      '已关闭消息时间戳：TA 需要时仍可以自己查询现在的时间',
    ),
  },
  {
    id: 'emotion-card-toggle',
    label: '情绪卡',
    note: '被触动时，TA 记下自己的心绪',
    ...flag(
      'emotionCardEnabled',
      '已打开情绪卡：TA 被触动时会记录一次内心状态',
      '已关闭情绪卡：TA 不再知道有这套状态，已有记录仍然保留',
    ),
  },
]

/** It is wanted from the start, and on once somebody has said that he is 18. */
const desireIsOn = (): boolean => settings().desireEnabled && settings().desireAdultConfirmed

const androidSwitches = (): SwitchRow[] => [
  {
    id: 'star-map-toggle',
    label: '星图',
    note: onAndroid('TA 为难忘的时刻点一颗星'),
    ...flag(
      'starMapEnabled',
      '已打开星图：TA 会在值得记住的时刻自己点亮一颗星',
      '已关闭星图：TA 不再主动记卡片，你们的星空仍可翻看',
    ),
  },
  {
    id: 'desire-toggle',
    label: 'TA 的欲望（18+）',
    note: onAndroid(settings().desireAdultConfirmed ? '未成年角色不会启用' : '确认年满 18 岁后才会生效'),
    isOn: desireIsOn,
    async save(desireEnabled) {
      if (desireEnabled && !(await confirmDesireAdult())) return
      await agent().saveSettings({ desireEnabled })
      if (!desireEnabled) showToast('已关闭欲望系统：TA 不再被欲望牵动，已有记录仍然保留')
      // The line below the switch says why.
      else if (agent().isWithMinor(settings().activeProfileId)) showToast('开关已打开，但和现在的角色还用不了')
      else showToast('已打开欲望系统：TA 会在冷落时想要你，亲密陪伴会让欲望落下')
    },
  },
]

const wording: FieldSetting = {
  value: () => (settings().desireExplicitness === 'subtle' ? 'subtle' : 'explicit'),
  async save(chosen) {
    const subtle = chosen === 'subtle'
    await agent().saveSettings({ desireExplicitness: subtle ? 'subtle' : 'explicit' })
    showToast(subtle ? '露骨程度已设为含蓄：TA 只会暗示' : '露骨程度已设为直白：TA 会直接说出想要')
  },
}

const WORDINGS: [string, string][] = [
  ['subtle', '含蓄'],
  ['explicit', '直白'],
]

/** Who is a minor takes long to judge, and only what lies unfolded here says so. */
const showsDesire = (): boolean => desireIsOn() && selectElement<HTMLDetailsElement>('#home-talk')?.open === true

/** What only Android has. The iPhone leaves it out, a browser says so. */
const androidRows = () => html`
  ${androidSwitches().map(switchRow)}
  ${isAndroid() && showsDesire() ? closedNoteHtml(settings().activeProfileId) : nothing}
  <label class="row" ?hidden=${!showsDesire() || agent().isWithMinor(settings().activeProfileId)}>
    <span class="text">露骨程度</span>
    <select class="pick" id="desire-explicit" @change=${saveField(wording)}>
      ${optionsHtml(WORDINGS, String(wording.value()))}
    </select>
  </label>
`

const messageAccess: SwitchRow = {
  id: 'msg-access-toggle',
  icon: 'chat',
  label: '消息通知读取',
  note: '允许 TA 查看你的消息通知（微信/QQ/抖音等）',
  needs: 'VemoMedia',
  isOn: () => settings().messageAccess.aiEnabled,
  async save(on) {
    if (!(await agent().setMessageAccess(on)).ok) throw new Error('保存失败')
    if (on) showToast('TA 现在能看到你的消息通知了（记得授权通知使用权）')
  },
}

const PERMISSION_TEXTS: Record<string, string> = {
  granted: '已授权',
  denied: '被拒绝——去系统设置 → 通知 → vemo 打开',
  prompt: '还没授权，点左边按钮',
}

const testNotification = () =>
  attempt(async () => showToast((await agent().testNotification()).message || '3 秒后弹出'), '发送失败')

const fold = (id: string, drawing: IconName, title: string, rows: TemplateResult) => html`
  <details class="home-fold" id=${id}>
    <summary class="row opens">${icon(drawing)}<span class="text">${title}</span></summary>
    <div class="group folded-rows">${rows}</div>
  </details>
`

const groupMemoryCell = () => html`
  <button class="home-cell row opens" id="home-group-memory" @click=${() => attempt(() => pages.openGroupMemory(), '暂时打不开')}>
    <span class="text"><span>群聊记忆与隐私</span><span class="small cut">默认过滤亲密话题</span></span>
  </button>
`

const talkHtml = () => html`
  ${fold(
    'home-talk',
    'chat',
    '对话',
    html`
      ${talkSwitches().map(switchRow)}
      ${isIos() ? nothing : androidRows()}
      ${isAndroid() ? groupMemoryCell() : nothing}
      ${voiceEarRows()}
    `,
  )}
  ${switchRow(crossChat)}
  ${fold(
    'home-ai-phone',
    'mobile',
    'AI 小手机',
    html`
      ${[aiPhone, aiFriendChats].map(switchRow)}
      ${numberRow({ id: 'ai-phone-cooldown', label: '两次私聊至少间隔', max: 168, unit: '小时' }, chatCooldown)}
    `,
  )}
`

const noticesHtml = (permission: string, askPermission: () => unknown) => html`
  ${switchRow(messageAccess)}
  ${fold(
    'home-system-notices',
    'bell',
    '系统通知',
    html`
      <div class="row">
        <button class="button slim quiet" id="notify-permission" @click=${askPermission}>检查/请求通知权限</button>
        <span class="text small" id="notify-permission-status" role="status">${permission}</span>
      </div>
      <div class="row">
        <button class="button slim quiet" @click=${testNotification}>
          <span class="sign">🔔 </span>发一条测试通知（3 秒后弹出）
        </button>
      </div>
    `,
  )}
`

/** Draws the switches of the home's settings, and keeps them as the settings and the phone say. */
export const fillSettingsSwitches = (): void => {
  const talk = selectElement('#home-talk-group')!
  const notices = selectElement('#home-notice-group')!
  const aboveTheOthers = { renderBefore: notices.firstChild }
  let permission = ''

  const draw = () => {
    render(talkHtml(), talk)
    render(noticesHtml(permission, askPermission), notices, aboveTheOthers)
  }
  const showPermission = async () => {
    permission = PERMISSION_TEXTS[(await agent().checkNotificationPermission()).display] ?? '状态未知'
    draw()
  }
  const askPermission = () => agent().requestNotificationPermission().then(showPermission)

  draw()
  selectElement('#home-talk')!.addEventListener('toggle', draw)
  void showPermission()
  phone().events.on('morvik-settings-changed', draw)
  onOverlaysChanged(draw)
  phone().page.onShow(showPermission)
  if (isNativeApp()) phone().clock.after(ASK_PERMISSION_MS, askPermission)
}
