import { html, nothing } from 'lit-html'
import { icon } from '#src/ui/icons/icon'

/** A role's phone from its opening to its closing. */
export interface OpenPhone {
  ownerId: string
  isHeld(): boolean
  /** Whether the phone has an app for that button. */
  has(target: string): boolean
  /** Never fails. */
  openApp(target: string): Promise<void>
  /** Loads an app and lets it draw inside the phone, as the view of that name. */
  showView(name: string, load: () => Promise<(view: PhoneView) => void>): Promise<void>
  showAppearance(): void
  /** Empty without a wallpaper. */
  wallpaperAddress(): Promise<string>
  redraw(): void
}

/** What the phone hands to an app that shows inside it. Every opening gets a new one. */
export interface PhoneView {
  /** The role whose phone this is. */
  ownerId: string
  /** An empty column under the phone's head that scrolls. It leaves the page when the app is left. */
  place: HTMLElement
  /** False once the app was left or the phone closed: ask after every wait. */
  isOpen(): boolean
  /** Runs when the app is left, in whatever way. */
  onLeave(task: () => void): void
  /** For an app with several views. Under the name "chat" the phone's head makes way. */
  showPhoneView(name: string): void
  goHome(): void
  /** Closes the phone and all that lies above it. */
  closePhone(): void
}

/** The head of an app: the way to the phone's home, a title, and perhaps something at its end. */
export const viewHeadHtml = (view: PhoneView, title: string, end: unknown = nothing) => html`
  <header class="ph-view-head">
    <button class="icon-button" aria-label="返回" @click=${view.goHome}><span class="sign">‹${icon('back')}</span></button>
    <h2 class="say">${title}</h2>
    ${end}
  </header>
`
