import { html, render } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { agent } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import { selectElement } from '#src/ui/elements'
import { showToast } from '#src/ui/overlays/toast'
import { homeAvatarHtml } from '#src/ui/pictures/avatar'
import type { AffectionOverviewItem } from '../../types'
import { affectionDeltaLabel, openAffectionLog, ratedAtText } from './affection-log'

const save = (profileId: string) => async (event: Event) => {
  event.preventDefault()
  const form = event.currentTarget as HTMLFormElement
  const [score, reason] = [...form.querySelectorAll('input')] as [HTMLInputElement, HTMLInputElement]
  const button = form.querySelector<HTMLButtonElement>('[type=submit]')!
  button.disabled = true
  await attempt(async () => {
    await agent().setUserAffection({ profileId, score: score.value, reason: reason.value })
    form.reset()
    showToast('我的好感度已保存')
  }, '保存失败')
  button.disabled = false
}

const cardHtml = ({ profileId, name, avatar, userAffection: { score, history } }: AffectionOverviewItem) => {
  const last = history[history.length - 1]
  const openLog = () =>
    openAffectionLog({
      title: `我对 ${name} 的评分`,
      subtitle: '每次保存都会按时间记录当时的分数、变化和你填写的原因。',
      score,
      history,
      bounded: true,
    })
  return html`<form class="affection-card" novalidate @submit=${save(profileId)}>
    <div class="row">
      ${homeAvatarHtml(avatar, name)}
      <div class="text"><p class="cut">${name}</p><p class="small figures">当前 ${score} / 100</p></div>
      <input class="input figures" type="number" inputmode="numeric" min="0" max="100" step="1" value=${score ?? 50} aria-label="分数" />
    </div>
    <input class="input" maxlength="180" placeholder="加分或减分原因（可不写）" aria-label="原因" />
    <p class="small">${
      last
        ? `上次：${affectionDeltaLabel(last)} · ${last.reason || '没有记录原因'} · ${ratedAtText(last)}`
        : '还没有修改记录'
    }</p>
    <div class="actions">
      <button class="button slim plain" type="button" @click=${openLog}>全部记录</button>
      <button class="button slim quiet" type="submit">保存</button>
    </div>
  </form>`
}

/** What is being typed on the other cards stays. */
export const renderUserAffectionList = (): void => {
  const items = agent().getAffectionOverview()
  render(
    items.length ? repeat(items, ({ profileId }) => profileId, cardHtml) : html`<p class="note">还没有角色</p>`,
    selectElement('#user-affection-list')!,
  )
}
