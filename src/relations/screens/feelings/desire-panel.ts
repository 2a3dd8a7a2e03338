import { html, render } from 'lit-html'
import { MINUTE_MS } from '#src/runtime/basics/date-rules'
import type { Settings } from '#src/runtime/types'
import { agent } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import { closedNoteHtml } from '#src/ui/closed-door'
import { selectElement } from '#src/ui/elements'
import type { DesireView } from '../../types'

const sentence = ({ line, edgeCount, refractoryUntil }: DesireView): string => {
  const rest = refractoryUntil - Date.now()
  return [
    line ? `TA 此刻${line}。` : 'TA 此刻心里很平静。',
    edgeCount ? ` 已经忍了 ${edgeCount} 次。` : '',
    rest > 0 ? `不应期还剩约 ${Math.max(1, Math.round(rest / MINUTE_MS))} 分钟，会慢慢回来。` : '',
  ].join('')
}

const wordingHtml = (current: string) =>
  (
    [
      ['subtle', '含蓄'],
      ['explicit', '直白'],
    ] as [Settings['desireExplicitness'], string][]
  ).map(
    ([value, label]) =>
      html`<button class=${value === current ? 'on' : ''} aria-pressed=${value === current} @click=${() => choose(value)}>${label}</button>`,
  )

const choose = async (desireExplicitness: Settings['desireExplicitness']): Promise<void> => {
  await attempt(() => agent().saveSettings({ desireExplicitness }), '保存失败')
  renderDesirePanel()
}

const closedHtml = (roleId: string) => {
  const sign = agent().minorSign(roleId)
  const { desireEnabled } = agent().getSettings()
  return html`
    <p>欲望系统已关闭。</p>
    ${desireEnabled && sign ? closedNoteHtml(roleId, { sign }) : html`<p class="note">在「详细设置 → 对话」里开启并确认 18+；未成年角色不会启用。</p>`}
  `
}

export const renderDesirePanel = (): void => {
  const roleId = agent().getSettings().activeProfileId
  const view = agent().getDesireState(roleId)
  render(
    view
      ? html`
          <p class="affection-score say figures">${view.level}<small class="note">/ 100</small><span class="chip">${view.state || '平静'}</span></p>
          <div class="affection-meter"><i style="width: ${view.level}%"></i></div>
          <p class="voice">${sentence(view)}</p>
          <p class="note">你不在的时候它才会慢慢上涨，除非 TA 自己平复下来。</p>
          <p class="section">露骨程度</p>
          <div class="segment" role="group" aria-label="露骨程度">${wordingHtml(view.explicitness)}</div>
          <p class="section">最近的变化（最新在前）</p>
          ${
            view.events.length
              ? html`<ol class="affection-rows">${view.events.map(({ type, text }) => html`<li class="note figures" data-type=${type}>${text}</li>`)}</ol>`
              : html`<p class="note">还没有记录。聊着聊着，TA 会自己记下来。</p>`
          }
        `
      : closedHtml(roleId),
    selectElement('#desire-body')!,
  )
}
