import { html, render } from 'lit-html'
import { selectElement, writeText } from '#src/ui/elements'
import { showOverlay } from '#src/ui/overlays/overlays'
import { formatDateTime } from '#src/ui/text/dates'
import type { AffectionHistoryEntry } from '../../types'

export const affectionDeltaLabel = ({ delta, initial, major }: AffectionHistoryEntry): string => {
  const change = initial ? '初始' : delta > 0 ? `+${delta}` : delta < 0 ? String(delta) : '不变'
  return major ? `重大 ${change}` : change
}

/** When a score was given. */
export const ratedAtText = ({ createdAt }: AffectionHistoryEntry): string => formatDateTime(createdAt) || '尚未评分'

interface HistoryOptions {
  emptyText?: string
  /** Only the user's own scores end at 100. */
  bounded?: boolean
  limit?: number
}

/** The newest changes of a score, each with its reason. */
export const affectionHistoryHtml = (
  history: AffectionHistoryEntry[],
  { emptyText = '还没有评分记录', bounded = true, limit = 20 }: HistoryOptions = {},
) => {
  if (!history.length) return html`<p class="note">${emptyText}</p>`
  const rows = history.slice(-limit).reverse()
  return html`<ol class="affection-rows">
    ${rows.map(
      (entry) => html`<li>
        <b class="figures ${entry.delta > 0 ? 'up' : entry.delta < 0 ? 'down' : ''}">${affectionDeltaLabel(entry)}</b>
        <span class="small figures">${entry.score}${bounded ? ' / 100' : ''} · ${ratedAtText(entry)}</span>
        <p class=${entry.reason ? 'voice' : 'note'}>${entry.reason || '这次没有记录原因'}</p>
      </li>`,
    )}
  </ol>`
}

interface Log extends HistoryOptions {
  title: string
  subtitle: string
  score: number | null
  history: AffectionHistoryEntry[]
}

export const openAffectionLog = ({ title, subtitle, score, history, ...options }: Log): void => {
  writeText('affection-log-title', title)
  writeText('affection-log-subtitle', subtitle)
  writeText('affection-log-score', score === null ? '待评分' : `${score}${options.bounded ? ' / 100' : ''}`)
  render(affectionHistoryHtml(history, { ...options, limit: 120 }), selectElement('#affection-log-history')!)
  showOverlay('ov-affection-log', { ofRole: 'always' })
}
