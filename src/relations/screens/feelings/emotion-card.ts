import { html, nothing, render } from 'lit-html'
import { agent } from '../../../ui/agent'
import { homeAvatarHtml } from '../../../ui/avatar'
import { ask } from '../../../ui/dialog'
import { selectElement, writeText } from '../../../ui/elements'
import { isOverlayShown, showOverlay } from '../../../ui/overlays'
import { formatDateTime } from '../../../ui/text/dates'
import { showToast } from '../../../ui/toast'
import { isAndroid } from '../../../ui/web-view/platform'
import type { EmotionCard, EmotionChange, EmotionHistoryEntry, ServerEmotionState } from '../../types'

const HUES: Record<string, number> = {
  longing: 22,
  heartache: 8,
  tenderness: 340,
  curiosity: 190,
  regret: 260,
  desire: 328,
  jealousy: 285,
  gloom: 215,
  anger: 4,
  mania: 32,
  possessiveness: 300,
  malice: 268,
  corruption: 250,
}

const SERVER_LABELS: Record<string, string> = {
  happy: '开心',
  sad: '难过',
  angry: '生气',
  wronged: '委屈',
  jealous: '吃醋',
  shy: '害羞',
  missing: '想念',
  secure: '安心',
  irritated: '烦躁',
  expectant: '期待',
  fear: '害怕',
}

const barStyle = (key: string, percent: number): string => {
  const hue = HUES[key] ?? 210
  return `width: ${percent}%; background: linear-gradient(to right, hsla(${hue}, 72%, 62%, 0.75), hsl(${hue}, 82%, 66%))`
}

const rowsHtml = (dimensions: EmotionCard['dimensions'], changes: Map<string, number>) =>
  dimensions.map(({ key, label, value }) => {
    const percent = Math.min(100, Math.max(0, value))
    const delta = changes.get(key)
    return html`<div class="emotion-row ${delta === undefined ? (percent ? '' : 'still') : 'changed'}">
      <span>${label}</span>
      <span class="emotion-bar"><i style=${barStyle(key, percent)}></i></span>
      <span class="figures">${value}${delta ? html`<small>${delta > 0 ? `+${delta}` : delta}</small>` : nothing}</span>
    </div>`
  })

const boxHtml = (title: string, words: string) =>
  words
    ? html`<section class="emotion-box"><p class="small">${title}</p><p class="voice">${words}</p></section>`
    : nothing

const remove =
  (entryId: string) =>
  async ({ currentTarget }: Event) => {
    const button = currentTarget as HTMLButtonElement
    const sure = await ask({
      title: '删除这一次心绪变化吗？',
      note: '当前内心状态会回到删掉它之后的记录。',
      yes: '删除',
      no: '取消',
      danger: true,
    })
    if (!sure) return
    button.disabled = true
    try {
      await agent().deleteEmotionHistoryEntry(agent().getSettings().activeProfileId, entryId)
      renderEmotionCard()
      showToast('已删除这条心绪变化，并重新计算当前状态')
    } catch (error) {
      button.disabled = false
      showToast((error as Error).message || '删除失败，请重试')
    }
  }

const entryHtml = ({ id, reason, trigger, changes, createdAt }: EmotionHistoryEntry) => html`<li>
  <p class="voice">${reason || trigger || '未命名变化'}</p>
  <button class="small reach" aria-label="删除这条心绪变化" @click=${remove(id)}>删除</button>
  <p class="small figures">${changes.map(({ label, from, to }) => `${label} ${from}→${to}`).join('、')}　·　${formatDateTime(createdAt)}</p>
</li>`

const cardHtml = (card: EmotionCard, changes: Map<string, number>) => html`
  ${boxHtml('是什么触动了 TA', card.trigger)}
  <p class="emotion-strongest">此刻最强 <b class="voice">${card.strongest?.label ?? '平静'} ${card.strongest?.value ?? 0}</b></p>
  ${rowsHtml(card.dimensions, changes)}
  ${boxHtml('TA 的心里话', card.reason)}
  ${
    card.history.length
      ? html`<h3 class="section">心绪变化记录</h3><ol class="emotion-history">${card.history.slice(0, 6).map(entryHtml)}</ol>`
      : nothing
  }
`

/** What shows, what is really felt: the companion server keeps both. */
const serverCardHtml = ({ scores }: ServerEmotionState) => {
  const layers = Object.entries(scores)
    .map(([key, { surface, inner }]) => ({ key, surface, inner }))
    .filter(({ surface, inner }) => surface > 0 || inner > 0)
    .sort((one, other) => other.inner - one.inner || other.surface - one.surface)
  const bar = (key: string, value: number, title: string) =>
    html`<span class="emotion-bar" title="${title} ${value}/10"><i style=${barStyle(key, value * 10)}></i></span>`
  return html`
    <p class="note"><b>双层视图</b> 每行上条是表层（TA 表现出来的），下条是内层（TA 心里真正的），数字是内层</p>
    ${
      layers.length
        ? layers.map(
            ({ key, surface, inner }) => html`<div class="emotion-row two">
              <span>${SERVER_LABELS[key] ?? key}</span>
              <span class="emotion-layers">${bar(key, surface, '表层')}${bar(key, inner, '内层')}</span>
              <span class="figures">${inner}</span>
            </div>`,
          )
        : html`<p>服务器上的情绪状态目前是一片平静。</p>`
    }
    <p class="help">这套状态由服务器维护（表层是 TA 表现出来的，内层是 TA 心里真正的感觉）。服务器暂未连接时，这里会自动退回 TA 的本机情绪卡。</p>
  `
}

const twoLines = (first: string, second: string) => html`<p>${first}</p><p class="note">${second}</p>`

const viewOf = (card: EmotionCard, changes: Map<string, number>): [sub: string, body: unknown] => {
  if (!card.enabled) {
    const how = '在「设置 → 聊天与互动 → 情绪卡」里打开之后，TA 被触动时会记录并弹出这张卡。'
    return ['这个功能当前是关闭的', twoLines('情绪卡已关闭。', how)]
  }
  if (!card.updatedAt) {
    const why = '这不是出错——只有某一刻真的触动到 TA，TA 才会自己更新一次。'
    return ['还没有过记录', twoLines('TA 还没有记录过内心状态。', why)]
  }
  return [`更新于 ${formatDateTime(card.updatedAt)}`, cardHtml(card, changes)]
}

export const renderEmotionCard = (changes: EmotionChange[] = []): void => {
  const { activeProfileId, character } = agent().getSettings()
  const name = character.name.trim() || '未命名'
  const server = isAndroid() ? agent().getServerEmotionState(activeProfileId) : null
  const highlights = new Map(changes.map(({ key, from, to }) => [key as string, to - from]))
  const [sub, body] = server
    ? [`同步自服务器 · ${formatDateTime(Date.parse(server.updatedAt))}`, serverCardHtml(server)]
    : viewOf(agent().getEmotionState(activeProfileId), highlights)
  render(homeAvatarHtml(character.avatar, name), selectElement('#emotion-avatar')!)
  writeText('emotion-title', `${name} 此刻的内心状态`)
  writeText('emotion-sub', sub)
  render(body, selectElement('#emotion-body')!)
}

/** By hand, or by itself with what has just changed. */
export const showEmotionCard = async (changes?: EmotionChange[]): Promise<void> => {
  renderEmotionCard(changes)
  showOverlay('ov-emotion')
  if (changes || !isAndroid()) return
  const state = await agent()
    .refreshServerEmotionState(agent().getSettings().activeProfileId)
    .catch(() => null)
  if (state && isOverlayShown('ov-emotion')) renderEmotionCard()
}
