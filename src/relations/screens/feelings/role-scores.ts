import { html, nothing, render } from 'lit-html'
import { agent } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import { selectElement, writeText } from '#src/ui/elements'
import { showToast } from '#src/ui/overlays/toast'
import { homeAvatarHtml } from '#src/ui/pictures/avatar'
import type { AffectionOverviewItem, BlockedCharacter } from '../../types'
import { affectionHistoryHtml, openAffectionLog, ratedAtText } from './affection-log'

const NOT_RATED = 'TA 还没有完成第一次自由评分'

const faceHtml = ({ name, avatar, deleted }: Omit<BlockedCharacter, 'id'>) =>
  homeAvatarHtml(avatar, deleted ? '?' : name)

const activeItem = () => {
  const { activeProfileId } = agent().getSettings()
  return agent()
    .getAffectionOverview()
    .find(({ profileId }) => profileId === activeProfileId)
}

const scoreOf = ({ aiAffection }: AffectionOverviewItem): number | null =>
  aiAffection.initialized && Number.isFinite(aiAffection.score) ? aiAffection.score : null

/** How far the first ratings are; nothing when all is done. */
const statusOf = (item: AffectionOverviewItem): string => {
  const { missingCount, lastError } = item.characterAffectionStatus
  const failed = item.aiAffection.lastError
  if (missingCount) {
    const cause = lastError ? ` · 上次失败：${lastError}` : failed ? ` · 对用户评分失败：${failed}` : '，后台会自动重试'
    return `还有 ${missingCount} 个已经接触的角色尚未完成首次评分${cause}`
  }
  if (scoreOf(item) === null)
    return `TA 对你的首次评分尚未完成${failed ? ` · 上次失败：${failed}` : '，后台会自动重试'}`
  return failed ? `已接触角色的互评已补齐；对用户的首次评分上次失败：${failed}` : ''
}

let isRetrying = false

const retry = async (): Promise<void> => {
  isRetrying = true
  renderAiAffectionPanel()
  await attempt(async () => {
    const { initialized, results } = await agent().forceInitialAffectionRatings()
    const failed = results.filter(({ ok }) => !ok).length
    showToast(
      failed
        ? `已补 ${initialized} 条；${failed} 个角色仍失败，可稍后重试`
        : `首次评分已补齐，共新增 ${initialized} 条`,
    )
  }, '补齐首次评分失败')
  isRetrying = false
  renderAiAffectionPanel()
}

const peerHtml = (name: string) => (peer: AffectionOverviewItem['characterAffection'][number]) => {
  const last = peer.history[peer.history.length - 1]
  const note = peer.deleted ? '角色已删除，评分记录仍保留' : last ? `最近更新：${ratedAtText(last)}` : 'TA 尚未留下说明'
  const openLog = () =>
    openAffectionLog({
      title: `${name} 对 ${peer.name} 的评分`,
      subtitle: '首次建立基础分；之后只在 TA 主动记录变化时新增一条。分数不设上下限。',
      score: peer.score,
      history: peer.history,
      bounded: false,
    })
  return html`<section class="affection-card">
    <div class="row">
      ${faceHtml(peer)}
      <div class="text"><p class="cut">${peer.name}</p><p class="small">${note}</p></div>
      <b class="title voice figures">${peer.score}</b>
    </div>
    ${affectionHistoryHtml(peer.history, { bounded: false, limit: 2 })}
    <button class="button slim quiet" @click=${openLog}>按日期查看全部记录</button>
  </section>`
}

export const renderAiAffectionPanel = (): void => {
  const item = activeItem()
  if (!item) return
  const score = scoreOf(item)
  const status = statusOf(item)
  const beyond = score === null ? '' : score < 0 ? '（负分）' : score > 100 ? '（超出 100）' : ''
  const openLog = () =>
    openAffectionLog({
      title: `${item.name} 对我的评分`,
      subtitle:
        '每天固定评分一次；互动产生真实影响时也可能随时调整。分数没有上下限，可以是负数或超过 100。以下按日期逐条记录。',
      score,
      history: item.aiAffection.history,
      bounded: false,
      emptyText: NOT_RATED,
    })
  writeText('ai-affection-title', `${item.name} 的私人关系评分`)
  render(
    html`
      <div class="affection-whose">
        ${homeAvatarHtml(item.avatar, item.name)}
        <div>
          <h2 class="note">TA 对我</h2>
          <p class="affection-score say figures" id="ai-affection-score">${score ?? '待评分'}<small class="note">${beyond}</small></p>
        </div>
      </div>
      <div class="affection-meter"><i id="ai-affection-meter" style="width: ${Math.min(100, Math.max(0, score ?? 0))}%"></i></div>
      <h2 class="section">评分记录与原因</h2>
      <div id="ai-affection-history">
        ${affectionHistoryHtml(item.aiAffection.history, { emptyText: NOT_RATED, bounded: false, limit: 3 })}
      </div>
      <button class="button slim quiet" id="ai-user-affection-log" @click=${openLog}>按日期查看全部记录</button>
      ${
        status
          ? html`<div class="affection-card" id="ai-character-affection-status">
              <p class="note">${status}</p>
              <button class="button slim quiet" id="ai-character-affection-retry" ?disabled=${isRetrying} @click=${retry}>${isRetrying ? '正在补齐…' : '立即补齐全部首次评分'}</button>
            </div>`
          : nothing
      }
      <h2 class="section">TA 对其他角色</h2>
      <div id="ai-character-affection-list">
        ${
          item.characterAffection.length
            ? item.characterAffection.map(peerHtml(item.name))
            : html`<p class="note">TA 还没有在群聊或朋友圈里与其他角色真正接触</p>`
        }
      </div>
    `,
    selectElement('#ai-affection-body')!,
  )
}

export const renderBlockedCharacters = (): void => {
  const { activeProfileId, character } = agent().getSettings()
  const blocked = agent().getBlockedCharacters(activeProfileId)
  writeText('ai-blocked-title', `${character.name.trim() || 'TA'} 拉黑的角色`)
  render(
    blocked.length
      ? blocked.map(
          ({ name, avatar, deleted }) => html`<div class="row">
            ${faceHtml({ name, avatar, deleted })}
            <div class="text">
              <p class="cut">${name}</p>
              <p class="small">${deleted ? '角色已经删除，历史标记仍保留' : 'TA 会在群聊和朋友圈里忽略这个角色'}</p>
            </div>
          </div>`,
        )
      : html`<p class="note">TA 目前没有拉黑任何角色</p>`,
    selectElement('#ai-blocked-list')!,
  )
}
