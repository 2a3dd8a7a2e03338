import { html, nothing, render } from 'lit-html'
import { agent } from '#src/ui/agent'
import { settings, switchRow } from '#src/ui/controls/setting-rows'
import { showOverlay } from '#src/ui/overlays/overlays'
import { phone } from '#src/ui/phone'
import { APP_LOCK_STATUS_EVENT, type AppLockHealth, type AppLockState } from '../../app-lock/app-lock-rules'
import { openSystemPage, unlockAll } from './app-lock-status'
import './app-lock-screen.css'

const OVERLAY = 'ov-applock'

const PERMISSION_LINES: Record<AppLockHealth, string> = {
  absent: '网页版不支持，需要安装到手机上',
  dead: '已授权，但服务没反应：去系统设置关掉无障碍权限再重新打开一次',
  blocked: '系统阻止了锁定页弹出：请允许 Vemo 后台弹出界面，并检查电池优化和自启动设置',
  working: '已授权',
  unauthorised: '尚未授权',
}

const switchesHtml = () => [
  switchRow({
    id: 'applock-ai-toggle',
    label: '允许 AI 锁定 App',
    note: '由 TA 自己决定何时锁定、解锁哪些 App',
    isOn: () => settings().appLock.aiLockEnabled,
    save: (allowed) => agent().letRolesLock(allowed),
    needs: 'VemoAppLock',
  }),
  switchRow({
    id: 'applock-ask-toggle',
    label: '每次锁定/解锁前都问我一下',
    note: '默认不弹窗，上面的开关就是你的同意；打开后每次都先确认',
    isOn: () => settings().tools.lock_apps === 'ask',
    save: (asks) => agent().saveSettings({ tools: { ...settings().tools, lock_apps: asks ? 'ask' : 'allow' } }),
    needs: 'VemoAppLock',
  }),
]

const screenHtml = ({ health, lockedApps }: AppLockState) => html`
  <section class="overlay" id=${OVERLAY} role="dialog" aria-label="App 锁定">
    <header class="bar"><h1 class="text">App 锁定</h1></header>
    <div class="form">
      <p class="note">锁定期间打开被锁的 App，会立刻回到桌面。「AI 联动」默认关闭，关着时 TA 不知道有这个能力。</p>

      <h2 class="section">无障碍权限</h2>
      <div class="applock-card">
        <p id="applock-permission" role="status">${PERMISSION_LINES[health]}</p>
        <button class="button slim ${health === 'working' ? 'quiet' : ''}" id="applock-authorise" ?hidden=${health === 'absent'}
          @click=${() => openSystemPage('openAccessibilitySettings')}>去系统设置授权</button>
      </div>
      <p class="help">要看到你打开了哪个 App，需要安卓的无障碍权限。系统不许应用自己开启：请在系统设置里找到「Vemo」并打开，随时可以在那里关掉。</p>

      ${
        lockedApps.length
          ? html`<h2 class="section">当前已锁定</h2><p class="applock-card" id="applock-locked">${lockedApps.join('、')}</p>`
          : nothing
      }

      <h2 class="section">AI 联动</h2>
      <div class="group">${switchesHtml()}</div>
      <p class="help">App 的锁定不会自己到期：让 TA 在聊天里解开，点“立即解锁全部”，或者关掉「允许 AI 锁定 App」。</p>
    </div>
    <footer class="composer save">
      <div class="actions">
        ${health === 'absent' ? nothing : html`<button class="button quiet" id="applock-unlock-all" @click=${unlockAll}>立即解锁全部</button>`}
        <button class="button" data-close>完成</button>
      </div>
    </footer>
  </section>
`

export const createAppLockScreen = () => {
  const host = document.body.appendChild(document.createElement('div'))
  const draw = () => render(screenHtml(agent().getAppLockStatus()), host)
  phone().events.on(APP_LOCK_STATUS_EVENT, draw)
  return (): void => {
    draw()
    showOverlay(OVERLAY)
    void agent().refreshAppLockStatus()
  }
}
