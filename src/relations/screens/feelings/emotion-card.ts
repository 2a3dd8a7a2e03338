import { html, nothing, render } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { agent } from '#src/ui/agent'
import { isWriting } from '#src/ui/controls/writing'
import { selectElement, writeText } from '#src/ui/elements'
import { ask } from '#src/ui/overlays/dialog'
import { isOverlayShown, showOverlay } from '#src/ui/overlays/overlays'
import { showToast } from '#src/ui/overlays/toast'
import { homeAvatarHtml } from '#src/ui/pictures/avatar'
import { userIsOnThePhone } from '#src/ui/talk-state'
import { formatDateTime } from '#src/ui/text/dates'
import { changesText } from '../../emotion/emotion-rules'
import type { EmotionCard, EmotionChange, EmotionHistoryEntry, EmotionKey, ServerEmotionState } from '../../types'
import { bloomSvg, type Petal } from './emotion-bloom'

const OVERLAY = 'ov-emotion'
const OTHER_HUE = 210

const emotionHues: Record<EmotionKey, number> = {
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
  loss_of_control: OTHER_HUE,
  possessiveness: 300,
  malice: 268,
  corruption: 250,
}

/** Each with the hue of the feeling on the card that is nearest to it. */
const serverEmotionLabels = new Map<string, [label: string, hue: number]>([
  ['happy', ['开心', 42]],
  ['sad', ['难过', emotionHues.gloom]],
  ['angry', ['生气', emotionHues.anger]],
  ['wronged', ['委屈', emotionHues.heartache]],
  ['jealous', ['吃醋', emotionHues.jealousy]],
  ['shy', ['害羞', emotionHues.tenderness]],
  ['missing', ['想念', emotionHues.longing]],
  ['secure', ['安心', 150]],
  ['irritated', ['烦躁', emotionHues.mania]],
  ['expectant', ['期待', emotionHues.curiosity]],
  ['fear', ['害怕', emotionHues.regret]],
])

interface View {
  sub: string
  petals: Petal[]
  body: unknown
}

const barHtml = (
  hue: number,
  percent: number,
  title?: string,
) => html`<span class="emotion-bar" title=${title ?? nothing}>
  <i style="width: ${percent}%; background: linear-gradient(to right, hsla(${hue}, 72%, 62%, 0.75), hsl(${hue}, 82%, 66%))"></i>
</span>`

const emotionRowsHtml = (dimensions: EmotionCard['dimensions'], changes: EmotionChange[]) =>
  dimensions.map(({ key, label, value }) => {
    const change = changes.find((one) => one.key === key)
    const delta = change ? change.to - change.from : 0
    return html`<div class="emotion-row ${change ? 'changed' : value ? '' : 'still'}">
      <span>${label}</span>
      <span class="figures">${value}${delta ? html`<small>${delta > 0 ? `+${delta}` : delta}</small>` : nothing}</span>
      ${barHtml(emotionHues[key], value)}
    </div>`
  })

const wordsHtml = (title: string, words: string) =>
  words
    ? html`<section class="emotion-words"><h3 class="small">${title}</h3><p class="voice">${words}</p></section>`
    : nothing

const remove = async (entryId: string, button: HTMLButtonElement) => {
  const roleId = agent().getSettings().activeProfileId
  const note = '当前内心状态会回到删掉它之后的记录。'
  if (!(await ask({ title: '删除这一次心绪变化吗？', note, yes: '删除', no: '取消', danger: true }))) return
  button.disabled = true
  try {
    await agent().deleteEmotionHistoryEntry(roleId, entryId)
    renderEmotionCard()
    showToast('已删除这条心绪变化，并重新计算当前状态')
  } catch (error) {
    button.disabled = false
    showToast((error as Error).message || '删除失败，请重试')
  }
}

const entryHtml = ({ id, reason, trigger, changes, createdAt }: EmotionHistoryEntry) => html`<li>
  <p class="voice">${reason || trigger || '未命名变化'}</p>
  <button
    class="small reach"
    aria-label="删除这条心绪变化"
    @click=${({ currentTarget }: Event) => remove(id, currentTarget as HTMLButtonElement)}
  >删除</button>
  <p class="small figures">${changesText(changes)}　·　${formatDateTime(createdAt)}</p>
</li>`

const historyHtml = (history: EmotionHistoryEntry[]) => html`
  <h3 class="section">心绪变化记录</h3>
  <ol class="emotion-history">${repeat(history.slice(0, 6), ({ id }) => id, entryHtml)}</ol>
`

const ownView = (card: EmotionCard, changes: EmotionChange[]): View => {
  const { minor } = agent().getEmbodiedSnapshot()
  const dimensions = card.dimensions.filter(({ key }) => !(minor && key === 'desire'))
  const petals = dimensions.map(({ key, label, value }) => ({ label, hue: emotionHues[key], felt: value / 100 }))
  const bud = (sub: string, first: string, second: string): View => ({
    sub,
    petals: petals.map((petal) => ({ ...petal, felt: 0 })),
    body: html`<p class="title voice">${first}</p><p class="note">${second}</p>`,
  })
  if (!card.enabled) {
    const how = '在「详细设置 → 对话 → 情绪卡」里打开之后，TA 被触动时会记录并弹出这张卡。'
    return bud('这个功能当前是关闭的', '情绪卡已关闭。', how)
  }
  if (!card.updatedAt) {
    const why = '这不是出错——只有某一刻真的触动到 TA，TA 才会自己更新一次。'
    return bud('还没有过记录', 'TA 还没有记录过内心状态。', why)
  }
  const body = html`
    <p class="emotion-strongest">
      <span class="small">此刻最强</span>
      <b class="say figures">${card.strongest?.label ?? '平静'} ${card.strongest?.value ?? 0}</b>
    </p>
    ${wordsHtml('TA 的心里话', card.reason)}
    ${wordsHtml('是什么触动了 TA', card.trigger)}
    <div class="emotion-rows">${emotionRowsHtml(dimensions, changes)}</div>
    ${card.history.length ? historyHtml(card.history) : nothing}
  `
  return { sub: `更新于 ${formatDateTime(card.updatedAt)}`, petals, body }
}

/** What shows, what is really felt: the companion server keeps both. */
const serverView = ({ scores, updatedAt }: ServerEmotionState): View => {
  const layers = [...new Set([...serverEmotionLabels.keys(), ...Object.keys(scores)])].map((key) => {
    const [label, hue] = serverEmotionLabels.get(key) ?? [key, OTHER_HUE]
    return { label, hue, surface: 0, inner: 0, ...scores[key] }
  })
  const rows = layers
    .filter(({ surface, inner }) => surface > 0 || inner > 0)
    .sort((one, other) => other.inner - one.inner || other.surface - one.surface)
    .map(
      ({ label, hue, surface, inner }) => html`<div class="emotion-row layered">
        <span>${label}</span>
        <span class="figures">${inner}</span>
        ${barHtml(hue, surface * 10, `表层 ${surface}/10`)}${barHtml(hue, inner * 10, `内层 ${inner}/10`)}
      </div>`,
    )
  const at = Date.parse(updatedAt)
  return {
    sub: at ? `同步自服务器 · ${formatDateTime(at)}` : '同步自服务器',
    petals: layers.map(({ label, hue, surface, inner }) => ({ label, hue, felt: inner / 10, shown: surface / 10 })),
    body: html`
      <h3 class="title voice">双层视图</h3>
      <p class="note">每行上条是表层（TA 表现出来的），下条是内层（TA 心里真正的），数字是内层</p>
      ${rows.length ? html`<div class="emotion-rows">${rows}</div>` : html`<p class="emotion-words voice">服务器上的情绪状态目前是一片平静。</p>`}
      <p class="help">这套状态由服务器维护（表层是 TA 表现出来的，内层是 TA 心里真正的感觉）。服务器暂未连接时，这里会自动退回 TA 的本机情绪卡。</p>
    `,
  }
}

const renderEmotionCard = (changes: EmotionChange[] = []): void => {
  const { activeProfileId, character } = agent().getSettings()
  const name = character.name.trim() || '未命名'
  const server = agent().getServerEmotionState(activeProfileId)
  const { sub, petals, body } = server ? serverView(server) : ownView(agent().getEmotionState(activeProfileId), changes)
  writeText('emotion-title', `${name} 此刻的内心状态`)
  writeText('emotion-sub', sub)
  render(bloomSvg(petals), selectElement('#emotion-petals')!)
  render(homeAvatarHtml(character.avatar, name), selectElement('#emotion-avatar')!)
  render(body, selectElement('#emotion-body')!)
}

/** By hand, or by itself with what has just changed; but then not over a call, nor while the user writes. */
export const showEmotionCard = async (changes?: EmotionChange[]): Promise<void> => {
  if (changes && (userIsOnThePhone() || isWriting())) return
  renderEmotionCard(changes)
  selectElement(`#${OVERLAY} .panel`)!.scrollTop = 0
  showOverlay(OVERLAY, { ofRole: 'always' })
  if (changes) return
  const state = await agent().refreshServerEmotionState(agent().getSettings().activeProfileId)
  if (state && isOverlayShown(OVERLAY)) renderEmotionCard()
}
