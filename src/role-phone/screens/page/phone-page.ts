/*
 * Runs the single page on which any role's phone is shown, switching it between lock, home and
 * apps. Two values carry the state: held is the phone now open, and leaveTasks is the clean-up
 * list of the current view. Replacing that list is what marks a view as left, so late loads and
 * callbacks compare lists to learn whether they still count. Opening a phone sets held first, then
 * shows the lock or the home; hiding the overlay clears both.
 */
import { html, render } from 'lit-html'
import { roleName } from '#src/runtime/role/role-rules'
import { findRole } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import { nextFrame, selectElement, writeAttribute, writeStyle } from '#src/ui/elements'
import { addMarkup } from '#src/ui/late-screen'
import { hideOverlay, hideOverlaysAbove, showOverlay } from '#src/ui/overlays/overlays'
import { phone } from '#src/ui/phone'
import { homeAvatarHtml } from '#src/ui/pictures/avatar'
import { isNativeApp } from '#src/ui/web-view/platform'
import { appRowHtml } from '../home/app-row'
import { desktopHtml } from '../home/desktop'
import '../home/home.css'
import { showAppearance, storedCardAlpha } from './appearance'
import { showLock } from './lock'
import { keepTicking } from './parts'
import { createPeek } from './peek'
import { phoneApps } from './phone-apps'
import './phone-page.css'
import { createWallpaper } from '../wallpaper/wallpaper'
import markup from './phone-page.html?raw'
import type { OpenPhone } from './phone-view'

const PAGE = 'phone-page'

/** A role's phone in the user's hand. It shows one thing at a time: the lock, the home, or an app. */
export const createPhonePage = () => {
  addMarkup(markup)
  const page = selectElement(`#${PAGE}`)!
  const home = selectElement('#ph-home')!
  const wallpaper = createWallpaper(page, home)
  /** Nothing while the phone is closed. */
  let held: OpenPhone | undefined
  /** Of what is shown now: a new list for everything that is shown. */
  let leaveTasks: (() => void)[] = []

  // Ink is picked from measured positions, so it waits a frame for the new view to be laid out.
  const showPhoneView = (name: string) => {
    writeAttribute(page, 'data-ph-view', name)
    void nextFrame().then(wallpaper.applyDesktopInk)
  }
  const setPhoneCardAlpha = (percent: number) => writeStyle(home, '--ph-card-alpha', (percent / 100).toFixed(2))

  /** Leaves what is shown. The answer tells whether what comes next is still there. */
  const leaveView = (): (() => boolean) => {
    // The new list is in place before the old tasks run, so a task that asks whether its view is
    // still open already hears no.
    const left = leaveTasks
    const mine: typeof left = []
    leaveTasks = mine
    for (const task of left) task()
    return () => leaveTasks === mine
  }

  // What lies above goes first, since those screens belong to the open phone.
  const closePhone = () => {
    hideOverlaysAbove(PAGE)
    hideOverlay(PAGE)
  }

  /** Brings wallpaper and home up to date. Behind the lock nothing is drawn. */
  const redraw = () => {
    // Resize and visibility events arrive without a phone too.
    if (!held) return
    wallpaper.applyPhoneWallpaper(findRole(held.ownerId)?.character.phoneWallpaper ?? '')
    if (page.dataset.phView === 'home') render(isNativeApp() ? desktopHtml(held) : appRowHtml(held), home)
    void nextFrame().then(wallpaper.applyDesktopInk)
  }

  // The order matters: leaving stops the old view's tasks, and redraw fills the home only once the
  // view name is home. The clock's timer joins the new list and so stops when the home is left.
  const goHome = () => {
    leaveView()
    showPhoneView('home')
    leaveTasks.push(keepTicking(redraw))
    redraw()
  }

  const hold = (ownerId: string): OpenPhone => {
    const phone: OpenPhone = {
      ownerId,
      redraw,
      // Compares the object and not the role, so reopening the same role makes the earlier phone
      // no longer held.
      isHeld: () => held === phone,
      wallpaperAddress: wallpaper.address,
      has: (target) => target in phoneApps,
      openApp: (target) => attempt(() => phoneApps[target]?.(phone), '暂时打不开'),
      showAppearance: () => showAppearance({ ownerId, redraw, setPhoneCardAlpha }),

      async showView(name, load) {
        // Remembers the current list to notice a change during loading. If two apps are tapped
        // quickly, the first to load replaces the list, and the second then finds a different one
        // and gives up.
        const before = leaveTasks
        const draw = await load()
        if (held !== phone || leaveTasks !== before) return
        const isOpen = leaveView()
        const tasks = leaveTasks
        const place = page.appendChild(document.createElement('div'))
        place.className = 'ph-view ph-app-view'
        // Added before the app's own tasks, so the column is already off the page when those run.
        tasks.push(() => place.remove())
        showPhoneView(name)
        page.focus({ preventScroll: true })
        draw({
          ownerId,
          place,
          isOpen,
          // Bound to this view's own list, so a task never lands on the view that follows.
          onLeave: (task) => void tasks.push(task),
          // An app may call this after a wait, so a view already left must not rename the one now
          // shown.
          showPhoneView: (next) => void (isOpen() && showPhoneView(next)),
          goHome: () => void (isOpen() && goHome()),
          closePhone,
        })
      },
    }
    return phone
  }

  const openRolePhone = (roleId: string, { skipLock = false } = {}) => {
    const owner = findRole(roleId)
    if (!owner) return
    hideOverlaysAbove(PAGE)
    held = hold(roleId)
    const name = roleName(owner)
    render(
      html`${homeAvatarHtml(owner.character.avatar, name)}<span class="cut">${name}</span><span class="ph-of"> 的手机</span>`,
      selectElement('#ph-title')!,
    )
    setPhoneCardAlpha(storedCardAlpha(roleId))
    if (skipLock) goHome()
    else {
      // leaveView supplies the lock's isShown: it turns false as soon as home is shown or the
      // phone closes, which also silences a key handler still attached to the page.
      page.onkeydown = showLock(selectElement('#ph-lock')!, owner, leaveView(), goHome)
      showPhoneView('lock')
      // Behind the lock this only applies the wallpaper and its ink.
      redraw()
    }
    showOverlay(PAGE, {
      isPlace: true,
      losesWords: true,
      ofRole: isNativeApp(),
      // Answers true when the step back was used up by leaving an app. On the lock or the home it
      // answers false and changes nothing.
      back() {
        const inApp = !['lock', 'home'].includes(page.dataset.phView ?? '')
        if (inApp) goHome()
        return inApp
      },
      hidden() {
        // Cleared before the tasks run, so an app still loading finds its phone gone and draws
        // nothing.
        held = undefined
        leaveView()
      },
    })
    home.scrollTop = 0
  }

  // Events name an owner; only the phone of that role, if open, reacts.
  const whenHeld = (roleId: string) => (held?.ownerId === roleId ? held : undefined)
  const redrawForOwner = ({ owner }: { owner: string }) => whenHeld(owner)?.redraw()

  selectElement('#ph-close')!.addEventListener('click', closePhone)
  selectElement('#ph-appearance')!.addEventListener('click', () =>
    isNativeApp() ? held?.openApp('wallpaper') : held?.showAppearance(),
  )
  phone().events.on('vemo-phone-wallpaper-changed', redrawForOwner)
  phone().events.on('vemo-phone-memos-changed', redrawForOwner)
  window.addEventListener('resize', redraw)
  document.addEventListener('visibilitychange', redraw)

  return {
    openRolePhone,
    peek: createPeek({
      open: (roleId) => openRolePhone(roleId, { skipLock: true }),
      isHeld: (roleId) => whenHeld(roleId) !== undefined,
      close: closePhone,
    }),
    /** That role's phone, while it is open and unlocked. */
    unlocked: (roleId: string) => (page.dataset.phView === 'lock' ? undefined : whenHeld(roleId)),
  }
}
