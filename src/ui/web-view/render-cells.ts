import { html, render } from 'lit-html'
import { selectElement } from '../elements'
import { icon } from '../icons/icon'
import { phone } from '../phone'
import { applyReducedEffects, reducedEffectsActive, switchReducedEffects } from './render'
import { recordRenderEvent } from './render-events'
import { showRenderNotice } from './render-notice'

/** Two cells in the settings of the Android app, before the one that looks for updates. */
export const installRenderCells = (): void => {
  const next = selectElement('#home-check-update')
  if (!next?.parentElement || selectElement('#vemo-render-mode')) return
  const group = next.parentElement
  let switching = false
  let copyLabel = '复制显示诊断'

  const draw = () => {
    const reduced = reducedEffectsActive()
    render(
      html`
        <button
          class="home-cell row"
          id="vemo-render-mode"
          aria-pressed=${reduced}
          ?disabled=${switching}
          @click=${switchMode}
        >
          ${icon('sliders')}<span class="text">界面兼容模式：${reduced ? '已开启（减少特效）' : '未开启'}</span>
        </button>
        <button class="home-cell row" @click=${copyDiagnostics}>
          ${icon('copy')}<span class="text">${copyLabel}</span>
        </button>
      `,
      group,
      { renderBefore: next },
    )
  }
  const switchMode = async () => {
    switching = true
    draw()
    await switchReducedEffects(!reducedEffectsActive()).catch(showRenderNotice)
    switching = false
    draw()
  }
  const copyDiagnostics = async () => {
    copyLabel = await phone()
      .plugins.VemoRender.copyDiagnostics()
      .then(
        () => '诊断已复制（不含聊天内容）',
        () => '未能复制，点此重试',
      )
    draw()
  }

  phone().events.on('vemo-android-effects-changed', draw)
  draw()
  phone()
    .plugins.VemoRender.getState()
    .then(({ reducedEffects }) => {
      if (typeof reducedEffects === 'boolean') applyReducedEffects(reducedEffects)
    })
    .catch(() => {})
  recordRenderEvent('ready')
}
