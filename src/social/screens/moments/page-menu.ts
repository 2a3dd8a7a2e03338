import { html, nothing } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { agent } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import { icon } from '#src/ui/icons/icon'
import type { IconName } from '#src/ui/icons/names'
import { showToast } from '#src/ui/overlays/toast'
import { refreshFromServer } from '../moments-feed/actions'
import type { Look } from './look'
import type { People } from './people'
import { openBlockedPeople } from './sheets'

const MUTE_NOTE = '取消勾选＝这个角色不再评论、也不会自动发朋友圈，帮你省下贵模型的钱。'
const SERVER_NOTE = '已连上服务器：角色发的文字动态，和 TA 在服务器动态下的评论，你的好友也看得到。'

/** The menu behind "⋯", and what its items put above the feed. */
export const createPageMenu = (look: Look, draw: () => void, scrollToTop: () => void) => {
  let isOpen = false
  let showsParticipants = false
  let nudgedId = ''
  let isRefreshing = false

  const toggle = () => {
    isOpen = !isOpen
    draw()
  }

  const toggleParticipants = () => {
    showsParticipants = !showsParticipants
    draw()
    if (showsParticipants) scrollToTop()
  }

  const nudge = async () => {
    nudgedId = agent().getSettings().activeProfileId
    draw()
    scrollToTop()
    await attempt(async () => {
      const { server } = await agent().postMomentAs(nudgedId)
      if (agent().serverMomentsEnabled() && !server) showToast('这条没有通过发布前检查，只留在这台手机上')
    }, '这次没发出来')
    nudgedId = ''
    draw()
  }

  const refresh = async () => {
    isRefreshing = true
    await refreshFromServer()
    isRefreshing = false
    draw()
  }

  const setTakingPart = async (roleId: string, { target }: Event) => {
    await attempt(() => agent().setMomentsMuted(roleId, !(target as HTMLInputElement).checked), '设置失败')
    draw()
  }

  const item = (name: IconName, label: string, run: () => unknown, isBusy = false) => {
    const choose = () => {
      toggle()
      run()
    }
    return html`<button ?disabled=${isBusy} @click=${choose}>${icon(name)}${label}</button>`
  }

  const everyonesItems = () => html`
    ${item('users', '参与设置', toggleParticipants)}
    ${item('bell', nudgedId ? 'TA 在想…' : '催一条', nudge, Boolean(nudgedId))}
    ${agent().serverMomentsEnabled() ? item('redo', '刷新好友动态', refresh, isRefreshing) : nothing}
    ${agent().listBlockedMomentUsers().length ? item('eye', '不看的人', openBlockedPeople) : nothing}
    <hr />
  `

  const participantsHtml = (people: People) => {
    const rows = agent()
      .listMomentParticipants()
      .map(
        ({ id, name, muted, hasModel }) => html`
          <label class="row mp-person">
            ${people.momentAvatarHtml(id, name)}
            <span class="text"><span class="cut">${name}</span><span class="small">${hasModel ? '' : '未配置模型'}</span></span>
            <span class="small">参与</span>
            <input type="checkbox" class="switch" .checked=${live(!muted)} @change=${(event: Event) => setTakingPart(id, event)} />
          </label>
        `,
      )
    return html`
      <section class="mp-panel">
        <header>
          <h2>参与设置</h2>
          <button class="icon-button" aria-label="收起参与设置" @click=${toggleParticipants}>${icon('close')}</button>
        </header>
        ${rows}
        <p class="small">${MUTE_NOTE}${agent().serverMomentsEnabled() ? SERVER_NOTE : ''}</p>
      </section>
    `
  }

  /** Stands where the post will be. */
  const thinkingHtml = (people: People) => html`
    <div class="mp-panel mp-card-head" role="status">
      ${people.momentAvatarHtml(nudgedId, people.nameOf(nudgedId, 'TA'))}<span class="mp-who note">TA 在想…</span>
      <span class="dots" aria-hidden="true"><i></i><i></i><i></i></span>
    </div>
  `

  return {
    toggle,
    isOpen: () => isOpen,

    /** False when it was not open. */
    close() {
      if (!isOpen) return false
      toggle()
      return true
    },

    hideParticipants() {
      showsParticipants = false
    },

    reset() {
      isOpen = false
      showsParticipants = false
    },

    html: (isEveryones: boolean) =>
      isOpen
        ? html`
            <div class="mp-menu">
              ${isEveryones ? everyonesItems() : nothing}
              ${item('image', '更换封面', look.pickCover)}
              ${item('palette', '更换页面背景', look.pickBackground)}
              ${look.hasBackground() ? item('close', '恢复默认背景', look.removeBackground) : nothing}
              <hr />
              ${look.settingsHtml()}
            </div>
          `
        : nothing,

    panelsHtml: (people: People) =>
      html`${showsParticipants ? participantsHtml(people) : nothing}${nudgedId ? thinkingHtml(people) : nothing}`,
  }
}
