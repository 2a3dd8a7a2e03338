import { html, nothing, render } from 'lit-html'
import { selectElement, writeText } from '#src/ui/elements'
import { callLocalApi } from '#src/ui/local-api'
import { imprintKindLabels } from '../../games/imprints/imprint-rules'
import type { RelationshipImprint } from '../../types'
import { playerFaceHtml, playerNames } from '../players'
import { fingerprintHtml } from './fingerprint'

const MOST_SHOWN = 40

const traceHtml = ({ actor, kind, status, prompt, answer }: RelationshipImprint) => html`
  <article class="imprint-entry imprint-trace ${status}">
    ${playerFaceHtml(actor)}
    <div>
      <p class="small">${playerNames()[actor]} · ${imprintKindLabels[kind]} · ${status === 'skipped' ? '留白' : '留下'}</p>
      <p class="note">${prompt}</p>
      ${answer && status !== 'skipped' ? html`<p class="voice">${answer}</p>` : nothing}
    </div>
  </article>
`

const emptyHtml = () => html`
  <div class="empty-state">
    ${fingerprintHtml('')}
    <p class="voice">还没有留下痕迹。<br />第一枚正在等你触碰。</p>
  </div>
`

/** Brings the count and the list of the cards that were played up to date. */
export const loadImprintHistory = async (): Promise<void> => {
  const imprints = await callLocalApi('/relationship-imprints?limit=200').catch(() => [])
  writeText('imprint-count', imprints.length)
  render(
    imprints.length ? html`<div class="group">${imprints.slice(0, MOST_SHOWN).map(traceHtml)}</div>` : emptyHtml(),
    selectElement('#imprint-past-list')!,
  )
}
