import { html, nothing, render } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { messageOf } from '#src/runtime/basics/value-rules'
import { agent } from '#src/ui/agent'
import { settings, switchRow } from '#src/ui/controls/setting-rows'
import { setSlider } from '#src/ui/controls/slider'
import { selectElement } from '#src/ui/elements'
import { icon } from '#src/ui/icons/icon'
import { isOverlayShown, showOverlay } from '#src/ui/overlays/overlays'
import { DEFAULT_CAP, type ScannedDevice, type ToyStatus } from '../../toy/toy-rules'
import { createRawFrames } from './raw-frames'
import { admitToToy, allowRoleControl, saveToySettings } from './toy-settings'
import { noDevicesLine, scanEndLine, statusLine } from './toy-texts'
import './toy-screen.css'

const OVERLAY = 'ov-ble-device'

const slider = (id: string) => selectElement<HTMLInputElement>(`#${id}`)
const slidTo = ({ target }: Event) => Number((target as HTMLInputElement).value)

export const createToyScreen = () => {
  const toy = agent().getToyController()
  const host = document.body.appendChild(document.createElement('div'))
  let status = toy.status()
  let line = '尚未连接'
  /** Came while the screen was closed; the next opening shows it. */
  let notice = ''
  let devices = new Map<string, ScannedDevice>()
  let showAll = false
  let connecting = false
  /** Where the two sliders stand: under a finger they are ahead of the driver. */
  let level = 0
  let cap = status.maxIntensity

  const say = (text: string) => {
    line = text
    draw()
  }

  const telling = async (work: () => Promise<unknown>) => {
    try {
      await work()
    } catch (error) {
      say(messageOf(error))
    }
  }

  const showToyStatus = (next: ToyStatus) => {
    const isHeld = document.activeElement === slider('ble-intensity') && !next.reason && !next.controlSource
    level = isHeld && next.status === 'connected' ? Math.min(level, next.maxIntensity) : next.intensity
    status = next
    say(statusLine(next))
  }

  const scan = async () => {
    devices = new Map()
    say('正在扫描…（10 秒）')
    const found = await toy.scan((device) => {
      devices.set(device.deviceId, device)
      draw()
    })
    if (!connecting) say(scanEndLine(found))
  }

  const connect = async ({ deviceId, name }: ScannedDevice) => {
    connecting = true
    say(`正在连接 ${name || '未知设备'}…`)
    try {
      await saveToySettings(await toy.connect(deviceId, name))
    } finally {
      connecting = false
      draw()
    }
  }

  const disconnect = async () => {
    await toy.disconnect()
    await saveToySettings({ deviceId: '', deviceName: '' })
  }

  const slide = (event: Event) => {
    level = slidTo(event)
    draw()
    return telling(() => toy.setIntensity(level))
  }

  const stop = () => {
    level = 0
    draw()
    return telling(toy.manualStop)
  }

  const slideCap = (event: Event) => {
    cap = slidTo(event)
    draw()
  }

  const applyCap = (event: Event) => {
    cap = slidTo(event)
    toy.setMaxIntensity(cap)
    return saveToySettings({ maxIntensity: cap })
  }

  const deviceHtml = (device: ScannedDevice) => html`
    <div class="row toy-device">
      <span class="text">
        <span>${device.name || '未知设备'} ${device.isTarget ? html`<span class="tag">目标设备</span>` : nothing}</span>
        <span class="small">${device.deviceId}${typeof device.rssi === 'number' ? ` · 信号 ${device.rssi}dBm` : ''}</span>
      </span>
      <button class="button slim ${device.isTarget ? '' : 'quiet'}" ?disabled=${connecting} @click=${() => telling(() => connect(device))}>连接</button>
    </div>
  `

  const devicesHtml = () => {
    const inUse = status.status === 'connected' ? status.deviceId : ''
    const shown = [...devices.values()].filter(({ isTarget, deviceId }) => (showAll || isTarget) && deviceId !== inUse)
    if (shown.length) return html`<div class="group">${shown.map(deviceHtml)}</div>`
    return inUse ? nothing : html`<p class="help">${noDevicesLine(showAll)}</p>`
  }

  const connectionHtml = () => html`
    <h2 class="section">连接状态</h2>
    <div class="toy-card">
      <p id="ble-status" role="status">${line}</p>
      ${status.status === 'error' && status.holdsDevice ? html`<p class="help">重新连接或再扫描一次，才能继续控制。</p>` : nothing}
      <div class="actions">
        <button class="button slim quiet" id="ble-scan" ?disabled=${connecting || status.status === 'scanning'} @click=${() => telling(scan)}>扫描设备</button>
        ${status.holdsDevice ? html`<button class="button slim quiet" id="ble-disconnect" @click=${() => telling(disconnect)}>断开连接</button>` : nothing}
      </div>
      <details>
        <summary class="section toy-options">高级选项</summary>
        <label class="choice">
          <span class="text">显示全部设备<span class="help">调试用：看附近所有蓝牙广播，不只是目标设备</span></span>
          <input type="checkbox" class="switch" role="switch" .checked=${live(showAll)} @change=${toggleShowAll} />
        </label>
      </details>
    </div>
    <div id="ble-devices">${devicesHtml()}</div>
  `

  const toggleShowAll = () => {
    showAll = !showAll
    draw()
  }

  const intensityHtml = () => html`
    <h2 class="section">
      强度控制
      ${status.controlSource === 'ai' ? html`<span class="toy-badge" id="ble-ai-badge"><span class="sign">🤖${icon('spark')}</span> AI 控制中 · 强度 ${status.intensity}</span>` : nothing}
    </h2>
    <div class="toy-card">
      <p class="toy-scale figures"><span class="small">0</span><span class="voice" id="ble-level">${level}</span><span class="small">${status.maxIntensity}</span></p>
      <input type="range" class="slider" id="ble-intensity" aria-label="强度" min="0" max=${status.maxIntensity} step="1" @input=${slide} />
    </div>
    <p class="help">连续运行超过 10 分钟会自动停止，切到后台或来电时也会停。手动拖动滑块，就从 TA 手里拿回控制。</p>
  `

  const rawFramesHtml = createRawFrames(() => draw())

  const limitsHtml = () => html`
    <h2 class="section">安全上限<span class="more figures">上限 ${cap}</span></h2>
    <input type="range" class="slider" id="ble-cap" aria-label="安全上限" min="10" max="100" step="5" @input=${slideCap} @change=${applyCap} />
    <p class="help">默认 50，免得第一次就太强。调高后立即生效并保存，TA 给的强度同样不会超过它。</p>

    <h2 class="section">AI 联动</h2>
    <div class="group">
      ${switchRow({
        id: 'ble-ai-toggle',
        label: '允许 AI 控制设备',
        note: '默认关闭；一关掉，TA 立刻不再知道这个能力',
        isOn: () => settings().bleDevice.aiControlEnabled,
        save: allowRoleControl,
      })}
    </div>
    <p class="help">打开后，由当前角色自己决定何时使用，不会很频繁，也绝不超过上限；单次最长持续 60 秒后自动归零。你按下“停止”后的 15 秒内，TA 无法再启动设备。</p>
  `

  // The stop button lies in the footer, so that no scrolling takes it out of reach.
  const screenHtml = () => html`
    <section class="overlay" id=${OVERLAY} role="dialog" aria-label="身体层 · 设备连接">
      <header class="bar"><h1 class="text">身体层 · 设备连接</h1></header>
      <div class="form">
        <p class="note">扫描、连接和控制都由你亲手来。下面的「AI 联动」默认关闭，关着时 TA 不知道有这个能力。</p>
        ${connectionHtml()}
        ${status.status === 'connected' ? [intensityHtml(), rawFramesHtml()] : nothing}
        ${limitsHtml()}
      </div>
      <footer class="composer save">
        <div class="actions">
          ${status.holdsDevice ? html`<button class="button danger" id="ble-stop" @click=${stop}>■ 停止</button>` : nothing}
          <button class="button" data-close>完成</button>
        </div>
      </footer>
    </section>
  `

  const draw = () => {
    render(screenHtml(), host)
    setSlider(slider('ble-cap')!, cap)
    const intensity = slider('ble-intensity')
    if (intensity) setSlider(intensity, level)
  }

  toy.onStatusChange(showToyStatus)

  return {
    async openToyScreen() {
      if (!(await admitToToy())) return
      cap = settings().bleDevice.maxIntensity || DEFAULT_CAP
      // The driver answers with its status, which draws the screen.
      toy.setMaxIntensity(cap)
      if (notice) say(notice)
      notice = ''
      showOverlay(OVERLAY)
    },
    tell(text: string) {
      if (isOverlayShown(OVERLAY)) say(text)
      else notice = text
    },
  }
}
