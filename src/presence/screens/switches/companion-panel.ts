import { html, nothing, render } from 'lit-html'
import { roleName } from '#src/runtime/role/role-rules'
import { agent } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import { closedNoteHtml } from '#src/ui/closed-door'
import { takeChosenFile } from '#src/ui/controls/files'
import {
  type FieldSetting,
  numberRow,
  optionsHtml,
  saveField,
  settings,
  switchRow,
  UNSUPPORTED,
} from '#src/ui/controls/setting-rows'
import { selectElement } from '#src/ui/elements'
import { icon } from '#src/ui/icons/icon'
import { isOverlayShown, showOverlay } from '#src/ui/overlays/overlays'
import { hideToast, showToast } from '#src/ui/overlays/toast'
import { pages } from '#src/ui/pages'
import { phone } from '#src/ui/phone'
import { avatarOf, homeAvatarHtml } from '#src/ui/pictures/avatar'
import { isAndroid, isIos, isNativeApp } from '#src/ui/web-view/platform'
import { APP_LOCK_STATUS_EVENT } from '../../app-lock/app-lock-rules'
import { openSystemPage as openLockPage } from '../app-lock/app-lock-status'
import {
  allowNotices,
  isRefused,
  runMorningCallTest,
  saveCheckInSettings,
  saveJealousySettings,
  saveMorningCallSwitch,
  saveSleepSchedule,
  startNap,
} from './companion-actions'
import { minutesIn, napStatusText } from './switch-rules'
import './companion-panel.css'

const OVERLAY = 'ov-possess'

/** What Android gives on a page of its own settings, and the switch that lets the roles use it. */
const PERMISSIONS = [
  {
    id: 'home-usage-perm',
    label: '使用情况权限',
    plugin: 'VemoUsage',
    open: () => phone().plugins.VemoUsage.openUsageSettings(),
    forRoles: {
      id: 'usage-ai-toggle',
      label: '允许 TA 查看使用时长和电量',
      note: '吃醋的判断依据，关掉后 TA 感知不到你玩什么',
      isOn: () => settings().usageMonitor.aiEnabled,
      save: (aiEnabled: boolean) => agent().saveSettings({ usageMonitor: { aiEnabled } }),
    },
  },
  {
    id: 'home-media-perm',
    label: '通知使用权',
    plugin: 'VemoMedia',
    open: () => phone().plugins.VemoMedia.openNotificationSettings(),
    forRoles: {
      id: 'music-ai-toggle',
      label: '允许 TA 感知你在听什么、帮你点歌',
      note: '只看正在播放的歌名和歌手，不读通知内容',
      isOn: () => settings().music.aiEnabled,
      async save(aiEnabled: boolean) {
        await agent().saveSettings({ music: { ...settings().music, aiEnabled } })
        if (aiEnabled) showToast('TA 现在能感知你在听什么了（记得授权通知使用权）')
      },
    },
  },
] as const

type Permission = (typeof PERMISSIONS)[number]

const permissionText = async ({ plugin }: Permission): Promise<string> => {
  if (!phone().hasPlugin(plugin)) return UNSUPPORTED
  const answer = await phone()
    .plugins[plugin].isPermitted()
    .catch(() => undefined)
  return answer ? (answer.permitted ? '已授权' : '未授权') : '未知'
}

const openSystemPage = ({ plugin, open }: Permission) =>
  phone().hasPlugin(plugin)
    ? open().catch(() => showToast('打开系统设置失败'))
    : showToast('当前设备不支持这个系统功能')

const permissionHtml = (permission: Permission, status = '') => html`
  <div class="group">
    <button class="row opens" id=${permission.id} @click=${() => openSystemPage(permission)}>
      <span class="text">${permission.label}</span><span class="value" id="${permission.id}-status">${status}</span>
    </button>
    ${switchRow({ ...permission.forRoles, needs: permission.plugin })}
  </div>
`

const minutesRow = (id: string, label: string, max: number, setting: FieldSetting) =>
  numberRow({ id, label, max, unit: '分钟' }, setting)

const timeRow = (id: string, label: string, setting: FieldSetting, mark: unknown = nothing) => html`
  <label class="row">
    <span class="text note">${label}</span>${mark}
    <input class="setting-field figures" type="time" id=${id} .value=${String(setting.value())} @change=${saveField(setting)} />
  </label>
`

/** What the switch above it needs, and the phone does not allow. */
const missingHtml = (id: string, what: string, open: () => unknown) => html`
  <button class="row opens" id=${id} @click=${open}>
    <span class="text note">${what}</span><span class="value">去开启</span>
  </button>
`

const jealousyHtml = () => html`
  <div class="group">
    ${switchRow({
      id: 'jealousy-toggle',
      label: '吃醋',
      note: '触发时 TA 会锁掉那个 App、把你拉回来并主动质问（依赖无障碍权限）',
      needs: 'VemoAppLock',
      isOn: () => settings().jealousy.enabled,
      save: (enabled) => saveJealousySettings({ enabled }),
    })}
    ${
      settings().jealousy.enabled && agent().getAppLockStatus().health === 'unauthorised'
        ? missingHtml('jealousy-missing', '无障碍权限未开启', () => openLockPage('openAccessibilitySettings'))
        : nothing
    }
    ${
      settings().jealousy.enabled && phone().hasPlugin('VemoAppLock')
        ? minutesRow('jealousy-minutes', '在别的 App 待满', 480, {
            value: () => settings().jealousy.minutes,
            save: (field) => saveJealousySettings({ minutes: minutesIn(field, 480, 60) }),
          })
        : nothing
    }
  </div>
`

const BY_ACTIVE_ROLE = ' · 由当前角色'

const checkInHtml = (mayNotify: boolean, refresh: () => Promise<void>) => html`
  <div class="group">
    ${switchRow({
      id: 'checkin-toggle',
      label: '查岗',
      note: `到点先收到通知，你回来后 TA 会主动发消息${BY_ACTIVE_ROLE}`,
      isOn: () => settings().checkIn.enabled,
      save: (enabled) => saveCheckInSettings({ enabled }).finally(refresh),
    })}
    ${
      settings().checkIn.enabled && !mayNotify
        ? missingHtml('checkin-missing', '没有通知权限', () => allowNotices().finally(refresh))
        : nothing
    }
    ${
      settings().checkIn.enabled
        ? minutesRow('checkin-minutes', '冷落 TA 超过', 1440, {
            value: () => settings().checkIn.idleMinutes,
            save: (field) => saveCheckInSettings({ idleMinutes: minutesIn(field, 1440, 120) }),
          })
        : nothing
    }
  </div>
`

interface Diagnosis {
  ok: boolean
  reason: string
}

const diagnoseGuard = (): Diagnosis => {
  try {
    return agent().diagnoseElevatedGuard()
  } catch (error) {
    return { ok: false, reason: (error as Error).message || '诊断失败' }
  }
}

const guardHtml = (diagnosis: Diagnosis | undefined, showGuardDiagnosis: () => void) => {
  const roles = settings().profiles.map((role): [string, string] => [role.id, roleName(role)])
  const guard = {
    value: () => roles.find(([id]) => id === agent().getElevatedGuard().characterId)?.[0] ?? '',
    save: (characterId: string) => agent().setElevatedGuard({ characterId }),
  }
  const details = html`
    ${minutesRow('elevated-guard-minutes', '冷落主角色超过', 2880, {
      value: () => agent().getElevatedGuard().minutes || 180,
      save: (minutes) => agent().setElevatedGuard({ minutes }),
    })}
    <div class="row possess-below">
      <button class="button slim quiet" id="elevated-guard-why" @click=${showGuardDiagnosis}>
        <span class="sign">🔍 </span>为什么没触发？
      </button>
      <p class="told ${diagnosis?.ok ? 'due' : ''}" id="elevated-guard-why-status" role="status">${diagnosis?.reason}</p>
    </div>
  `
  return html`
    <div class="group">
      <label class="row">
        <span class="text"><span>主角色查岗</span><span class="small">一次只能选一位</span></span>
        <select class="pick cut" id="elevated-guard-select" @change=${saveField(guard)}>
          ${optionsHtml([['', '关闭'], ...roles], guard.value())}
        </select>
      </label>
      ${guard.value() ? details : nothing}
    </div>
    <p class="help">只有你真的在和别的角色聊天，TA 才会找来；开着「跨角色可见」，TA 还会翻看那段聊天。</p>
    ${settings().crossCharacterChatVisible && guard.value() ? closedNoteHtml(guard.value(), { about: 'TA 不会翻看聊天：' }) : nothing}
  `
}

const sleepTimesHtml = () => {
  const { start, end } = settings().possessSleep
  const overnight = end < start
  const time = (name: 'start' | 'end', usual: string): FieldSetting => ({
    value: () => settings().possessSleep[name],
    save: (field) => saveSleepSchedule({ [name]: field || usual }),
  })
  return html`
    ${timeRow('sleep-start', '从', time('start', '23:00'))}
    ${timeRow('sleep-end', '到', time('end', '08:00'), html`<span class="note" id="sleep-end-day">${overnight ? '次日' : ''}</span>`)}
    <p class="small possess-hint" id="sleep-crossday-hint" ?hidden=${!overnight}>结束时间早于开始时间：按跨夜算，比如 23:00 → 次日 08:00。</p>
  `
}

const NAPS = [
  [1, '休眠 1 小时'],
  [3, '3 小时'],
  [8, '8 小时'],
  [0, '结束休眠'],
] as const

const sleepHtml = () => {
  const { scheduleEnabled, napUntil } = settings().possessSleep
  return html`
    <div class="group">
      ${switchRow({
        id: 'sleep-schedule-toggle',
        label: '睡觉模式',
        note: `每天这段时间，TA 不吃醋、不查岗${isAndroid() ? '，消息等你醒来再送到' : ''}`,
        isOn: () => settings().possessSleep.scheduleEnabled,
        save: (on) => saveSleepSchedule({ scheduleEnabled: on }),
      })}
      ${scheduleEnabled ? sleepTimesHtml() : nothing}
    </div>
    <div class="group">
      <div class="row">
        <span class="text">临时休眠</span>
        <span class="value figures" id="nap-status">${napStatusText(napUntil, phone().clock.now()) || '现在没有休眠'}</span>
      </div>
      <div class="possess-naps">
        ${NAPS.map(
          ([hours, label]) =>
            html`<button class="chip" data-nap=${hours} @click=${() => attempt(() => startNap(hours), '保存失败')}>${label}</button>`,
        )}
      </div>
    </div>
  `
}

const uploadWallpaper = ({ target }: Event) =>
  takeChosenFile(target as HTMLInputElement, (file) => attempt(() => pages.saveCallWallpaper(file), '图片处理失败'))

const callWallpaperRow = () => html`
  <div class="row">
    <span class="text">
      <span class="note">来电壁纸</span>
      ${isNativeApp() ? html`<span class="small">用于自定义通话背景</span>` : nothing}
    </span>
    <button class="button slim quiet" id="call-bg-upload" @click=${() => selectElement('#call-bg-file')!.click()}>上传</button>
    <button class="button slim quiet" id="call-bg-reset" @click=${() => attempt(pages.resetCallWallpaper, '保存失败')}>默认</button>
    <input type="file" id="call-bg-file" accept="image/*" hidden @change=${uploadWallpaper} />
  </div>
`

const morningCallHtml = () => {
  const details = html`
    ${timeRow('morning-call-time', '每天', {
      value: () => settings().morningCall.time,
      save: (time) => saveMorningCallSwitch({ time }),
    })}
    <div class="row">
      <button class="button slim quiet" id="morning-call-test" @click=${() => attempt(runMorningCallTest, '只在手机上可用')}>
        <span class="sign">📞 </span>试打一次（10 秒后弹出来电）
      </button>
    </div>
    ${callWallpaperRow()}
  `
  return html`
    <div class="group">
      ${switchRow({
        id: 'morning-call-toggle',
        label: '起床来电',
        note: (isNativeApp() ? '每天早上，TA 打电话叫你起床' : '在浏览器里，这一页开着才会响') + BY_ACTIVE_ROLE,
        isOn: () => settings().morningCall.enabled,
        save: (enabled) => saveMorningCallSwitch({ enabled }),
      })}
      ${settings().morningCall.enabled ? details : nothing}
    </div>
  `
}

const headHtml = () => {
  const { name, avatar, dormant } = settings().character
  const resting = dormant || agent().isPossessAsleep()
  return html`
    <header class="bar">
      <button class="icon-button" id="possess-back" data-close aria-label="返回">${icon('back')}</button>
      <h1 class="text">陪伴与占有欲</h1>
      <button class="button plain" id="possess-close" data-close>完成</button>
    </header>
    <div class="possess-head">
      ${homeAvatarHtml(avatarOf({ avatar, name }), name.trim(), !resting)}
      <p class="say">${resting ? '现在，不打扰你。' : '可以有多想你？'}</p>
    </div>
  `
}

/** How close the roles may come, and when they keep still. Every control saves by itself. */
export const createCompanionPanel = (): (() => void) => {
  const host = document.body.appendChild(document.createElement('div'))
  let statuses: string[] = []
  let mayNotify = true
  let diagnosis: Diagnosis | undefined

  const draw = () =>
    render(
      html`
        <section class="overlay" id=${OVERLAY} role="dialog" aria-label="陪伴与占有欲">
          ${headHtml()}
          <div class="possess-cards">
            ${
              isIos()
                ? nothing
                : html`<h2 class="section">权限与设备</h2>
                    ${PERMISSIONS.map((permission, at) => permissionHtml(permission, statuses[at]))}`
            }
            <h2 class="section">主动互动</h2>
            ${isIos() ? nothing : jealousyHtml()} ${checkInHtml(mayNotify, refreshPermissions)} ${guardHtml(diagnosis, showGuardDiagnosis)}
            <h2 class="section">安静与作息</h2>
            ${sleepHtml()} ${morningCallHtml()}
            <p class="help" id="possess-lock-note" ?hidden=${isIos()}>
              被锁的 App 随时可以在「我的 → App 锁定」里一键全部解锁。当前设备不支持的能力会如实标注为不可用，不会假装可用。
            </p>
          </div>
        </section>
      `,
      host,
    )

  const showGuardDiagnosis = () => {
    diagnosis = diagnoseGuard()
    // It would lie on the answer.
    hideToast()
    draw()
  }
  const refreshPermissions = async () => {
    const notices = agent().checkNotificationPermission()
    statuses = await Promise.all(PERMISSIONS.map(permissionText))
    mayNotify = !isRefused(await notices)
    draw()
  }

  phone().events.on('morvik-settings-changed', () => {
    if (!isOverlayShown(OVERLAY)) return
    if (diagnosis) diagnosis = diagnoseGuard()
    draw()
  })
  phone().events.on(APP_LOCK_STATUS_EVENT, () => isOverlayShown(OVERLAY) && draw())
  phone().page.onShow(() => isOverlayShown(OVERLAY) && refreshPermissions())

  return () => {
    diagnosis = undefined
    draw()
    showOverlay(OVERLAY, { isPlace: true })
    void refreshPermissions()
  }
}
