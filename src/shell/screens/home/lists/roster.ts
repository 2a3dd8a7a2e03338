import { html, nothing, render } from 'lit-html'
import { roleName } from '#src/runtime/role/role-rules'
import type { RoleProfile, Settings } from '#src/runtime/types'
import { momentsCoverKey } from '#src/social/moments/moment-rules'
import { agent } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import { selectElement, writeAttribute, writeClass } from '#src/ui/elements'
import { icon } from '#src/ui/icons/icon'
import { callLocalApi } from '#src/ui/local-api'
import { chooseAction } from '#src/ui/overlays/action-sheet'
import { ask } from '#src/ui/overlays/dialog'
import { showToast } from '#src/ui/overlays/toast'
import { pages } from '#src/ui/pages'
import { avatarOf, homeAvatarHtml } from '#src/ui/pictures/avatar'
import { localStore, storeIfRoom } from '#src/ui/stored/local-store'
import { isNativeApp } from '#src/ui/web-view/platform'
import { openHomePanel } from '../../navigation/navigation'

const DORMANT_OPEN = 'vemo_roster_dormant_open'

export const modelLine = ({ provider }: Pick<RoleProfile, 'provider'>): string =>
  provider.apiKey ? provider.model || '已连接' : '未配置模型'

const enter = async (role: RoleProfile): Promise<void> => {
  if (role.id !== agent().getSettings().activeProfileId) await agent().switchProfile(role.id)
}

/** The row of the active role leads into its chat; any other makes its role the active one. */
const choose = (role: RoleProfile) =>
  attempt(async () => {
    if (role.id !== agent().getSettings().activeProfileId) {
      await agent().switchProfile(role.id)
      return showToast(`已经切换到 ${roleName(role)}`)
    }
    showToast(`现在就在和 ${roleName(role)} 聊天`)
    const [newest] = await callLocalApi('/conversations')
    return newest ? pages.openConversation(newest.id) : pages.newChat()
  }, '角色切换失败')

const setDormant = (role: RoleProfile, dormant: boolean) =>
  attempt(async () => {
    // The user stays with the role they are with.
    const profiles = agent()
      .getProfiles()
      .map((one) => (one.id === role.id ? { ...one, character: { ...one.character, dormant } } : one))
    await agent().saveSettings({ profiles })
    void agent().rescheduleCheckIn()
    const name = roleName(role)
    showToast(
      dormant
        ? `已休眠「${name}」：不再参与任何自动活动，随时能点进来聊天`
        : `已唤醒「${name}」：恢复参与朋友圈、打分、群聊等活动`,
    )
  }, '操作失败')

const LOSSES = 'TA 名下的对话、消息和记忆会一起删除，无法恢复。'
/** In the phone apps the user writes the diary with one role. */
const DIARY_LOSS = '你们的手账也会删除，包括你自己写的日记。'
const TALKS_ON = 'TA 在好友服务器的群里可能还会说话，这里删不掉。'

const remove = (role: RoleProfile) =>
  attempt(async () => {
    const name = roleName(role)
    const talksOn = await agent().isRoleOnServer?.(role.id)
    const sure = await ask({
      title: `删除角色「${name}」？`,
      note: LOSSES + (isNativeApp() ? DIARY_LOSS : '') + (talksOn ? TALKS_ON : ''),
      yes: '删除',
      no: '取消',
      danger: true,
    })
    if (!sure) return
    await agent().deleteProfile(role.id)
    localStore.removeItem(momentsCoverKey(role.id))
    showToast(`已删除 ${name}`)
  }, '删除失败')

const showDetail = (role: RoleProfile) =>
  attempt(async () => {
    await enter(role)
    openHomePanel('home-role-detail')
  }, '切换失败')

const openRosterManageSheet = (role: RoleProfile) => {
  const { dormant } = role.character
  chooseAction(`管理「${roleName(role)}」`, [
    {
      icon: dormant ? 'bell' : 'moon',
      label: dormant ? '唤醒 TA（恢复朋友圈/打分/群聊等自动活动）' : '休眠 TA（暂停自动活动，聊天记录保留）',
      run: () => setDormant(role, !dormant),
    },
    { icon: 'person', label: '资料设置', run: () => showDetail(role) },
    { icon: 'bin', label: '删除角色', danger: true, run: () => remove(role) },
  ])
}

const description = (dormant: boolean, active: boolean): string =>
  dormant ? '已暂停参与自动活动' : active ? '当前角色 · 轻点进入对话' : '轻点切换到 TA'

const phoneButtonsHtml = ({ id }: RoleProfile) => html`
  <button class="icon-button" aria-label="TA 的手机" @click=${() => pages.openRolePhone(id)}><span class="sign">📱${icon('mobile')}</span></button>
  <button class="icon-button" aria-label="偷看 TA 的手机" title="偷看（不用密码，但 TA 会有反应，每天限5次）" @click=${() => pages.peekRolePhone(id)}
    ><span class="sign">🕵️${icon('eye')}</span></button
  >
`

const rosterRowHtml = (role: RoleProfile, activeId: string, hasPhone: boolean) => {
  const { dormant } = role.character
  const active = role.id === activeId
  return html`
    <div class="home-role row ${active ? 'active' : ''} ${dormant ? 'dormant' : ''}" data-role-id=${role.id}>
      <button class="home-role-open" @click=${() => choose(role)}>
        ${homeAvatarHtml(avatarOf(role.character), roleName(role), active && !dormant)}
        <span class="text">
          <span class="home-role-name"
            ><span class="cut">${roleName(role)}</span>${active ? html`<span class="tag">当前</span>` : nothing}${
              dormant ? html`<span class="tag">休眠中</span>` : nothing
            }<span class="badge" data-unread-badge="role:${role.id}" hidden></span
          ></span>
          <span class="note">${description(dormant, active)}</span>
          <span class="small cut">${modelLine(role)}</span>
        </span>
      </button>
      ${hasPhone ? phoneButtonsHtml(role) : nothing}
      <button class="icon-button" aria-label="管理角色" @click=${() => openRosterManageSheet(role)}>${icon('more')}</button>
    </div>
  `
}

const rememberDormantOpen = (event: Event): void =>
  storeIfRoom(DORMANT_OPEN, (event.target as HTMLDetailsElement).open ? '1' : '0')

export const renderRoster = ({ profiles, activeProfileId, aiPhoneEnabled }: Settings): void => {
  const list = selectElement('#home-role-list')
  if (!list) return
  const rows = (dormant: boolean) =>
    profiles
      .filter(({ character }) => character.dormant === dormant)
      .map((role) => rosterRowHtml(role, activeProfileId, aiPhoneEnabled))
  const sleeping = rows(true)
  render(
    html`
      ${rows(false)}
      ${
        sleeping.length
          ? html`<details
              id="roster-dormant-acc"
              ?open=${localStore.getItem(DORMANT_OPEN) === '1'}
              @toggle=${rememberDormantOpen}
            >
              <summary class="section"><span><span class="sign">😴 ${icon('moon')}</span>休眠中的角色 · ${sleeping.length}</span><span class="badge" data-unread-badge="dormant" hidden></span></summary>
              ${sleeping}
            </details>`
          : nothing
      }
    `,
    list,
  )
}

let beingMade: Promise<void> | undefined

/** A new role becomes the active one; then its form opens. Whoever leaves that has made none. */
const createRoleAndConfigure = () => {
  const create = async () => {
    const before = agent().getSettings().activeProfileId
    const { activeProfileId: made } = await agent().createProfile()
    const forget = async () => {
      // Another role may have called meanwhile.
      if (agent().getSettings().activeProfileId === made) await agent().switchProfile(before)
      await agent().deleteProfile(made)
      showToast('没有添加新角色')
    }
    showToast('新角色已经拥有独立的模型和记忆')
    try {
      await pages.openRoleConfig(undefined, () => attempt(forget, '删除失败'))
    } catch (error) {
      // In a browser without a network the form may not come.
      await forget()
      throw error
    }
  }
  // The first form takes a while to come, and invites a second tap.
  beingMade ??= attempt(create, '暂时无法添加角色').finally(() => {
    beingMade = undefined
  })
  return beingMade
}

/** The roster shows the roles or the groups, and its ＋ adds one of what is shown. */
export const startRoster = (): void => {
  const buttons = [...document.querySelectorAll<HTMLElement>('[data-roster-view]')]
  const groupList = selectElement('#home-group-list')!
  const show = (chosen: HTMLElement) => {
    const groups = chosen.dataset.rosterView === 'groups'
    for (const button of buttons) {
      writeClass(button, 'on', button === chosen)
      writeAttribute(button, 'aria-pressed', String(button === chosen))
    }
    selectElement('#home-role-list')!.hidden = groups
    groupList.hidden = !groups
    if (groups) pages.refreshGroupList()
  }
  for (const button of buttons) button.addEventListener('click', () => show(button))
  selectElement('#home-roster-add')!.addEventListener('click', () =>
    groupList.hidden ? createRoleAndConfigure() : pages.openGroupCreate(),
  )
}
