import { html, render } from 'lit-html'
import { roleName } from '../../../runtime/role/role-rules'
import { findRole } from '../../../ui/agent'
import { attempt } from '../../../ui/attempt'
import { selectElement, writeAttribute } from '../../../ui/elements'
import { addMarkup } from '../../../ui/late-screen'
import { hideOverlay, hideOverlaysAbove, showOverlay } from '../../../ui/overlays/overlays'
import { homeAvatarHtml } from '../../../ui/pictures/avatar'
import { showLock } from './lock'
import { type OpenPhone, phoneApps } from './phone-apps'
import './phone-page.css'
import markup from './phone-page.html?raw'

const PAGE = 'phone-page'

/** A role's phone in the user's hand. It shows one thing at a time: the lock, the home, or an app. */
export const createPhonePage = () => {
  addMarkup(markup)
  const page = selectElement(`#${PAGE}`)!
  const home = selectElement('#ph-home')!
  let phoneOwnerId: string | undefined
  /** Of what is shown now: a new list for everything that is shown. */
  let leaveTasks: (() => void)[] = []

  const showPhoneView = (name: string) => writeAttribute(page, 'data-ph-view', name)

  /** Leaves what is shown. The answer tells whether what comes next is still there. */
  const leaveView = (): (() => boolean) => {
    const left = leaveTasks
    const mine: typeof left = []
    leaveTasks = mine
    for (const task of left) task()
    return () => leaveTasks === mine
  }

  const closePhone = () => {
    hideOverlaysAbove(PAGE)
    hideOverlay(PAGE)
  }

  const showView: OpenPhone['showView'] = async (name, load) => {
    const [ownerId, before] = [phoneOwnerId, leaveTasks]
    const draw = await load()
    if (!ownerId || leaveTasks !== before) return
    const isOpen = leaveView()
    const place = page.appendChild(document.createElement('div'))
    place.className = 'ph-view ph-app-view'
    const tasks = leaveTasks
    tasks.push(() => place.remove())
    showPhoneView(name)
    draw({
      ownerId,
      place,
      isOpen,
      onLeave: (task) => void tasks.push(task),
      showPhoneView: (next) => void (isOpen() && showPhoneView(next)),
      goHome: () => void (isOpen() && goHome()),
      closePhone,
    })
  }

  const openApp = (target: string) =>
    attempt(() => phoneOwnerId && phoneApps[target]?.({ ownerId: phoneOwnerId, showView }), '暂时打不开')

  const goHome = () => {
    leaveView()
    showPhoneView('home')
    const buttonHtml = (id: string) => html`<button class="button" id=${id} @click=${() => openApp(id)}>${id}</button>`
    render(Object.keys(phoneApps).map(buttonHtml), home)
  }

  const openRolePhone = (roleId: string, { skipLock = false } = {}) => {
    const owner = findRole(roleId)
    if (!owner) return
    hideOverlaysAbove(PAGE)
    phoneOwnerId = roleId
    const name = roleName(owner)
    render(
      html`${homeAvatarHtml(owner.character.avatar, name)}<span class="cut">${name} 的手机</span>`,
      selectElement('#ph-title')!,
    )
    showOverlay(PAGE, {
      isPlace: true,
      hidden() {
        phoneOwnerId = undefined
        leaveView()
      },
    })
    if (skipLock) return goHome()
    page.onkeydown = showLock(selectElement('#ph-lock')!, owner, leaveView(), goHome)
    showPhoneView('lock')
  }

  selectElement('#ph-close')!.addEventListener('click', closePhone)

  return { openRolePhone, closePhone }
}
