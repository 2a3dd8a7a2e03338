import { html, nothing, render, type TemplateResult } from 'lit-html'
import { keyed } from 'lit-html/directives/keyed.js'
import { messageOf } from '#src/runtime/basics/value-rules'
import { agent } from '#src/ui/agent'
import { createFieldKeeper } from '#src/ui/controls/field-keeper'
import { writeAttribute, writeStyle } from '#src/ui/elements'
import { icon } from '#src/ui/icons/icon'
import { askToLeave } from '#src/ui/overlays/form-overlay'
import { hideOverlay, showOverlay } from '#src/ui/overlays/overlays'
import './room-space.css'

/** What can be touched in a picture: its name in the code, what people read, and its place in percent of the picture. */
export type Hotspot<Name extends string = string> = readonly [
  object: Name,
  label: string,
  left: number,
  top: number,
  width: number,
  height: number,
]

/** What a sheet shows. A function is asked again at each drawing. */
type SheetBody = TemplateResult | (() => TemplateResult)

/**
 * A room to touch: a picture that fills the screen, and sheets that rise over it. Any control in it marked
 * `data-space-close` or `data-sheet-close` leaves the room or its sheet.
 */
export interface RoomSpace {
  /** For the look of the room: `data-hints` shows what can be touched, `data-night` dims it. */
  readonly host: HTMLElement
  /**
   * The scene is asked for again at each drawing, and shows the status line that it is given. The answer tells
   * whether this opening still lasts: what comes late asks it before it shows anything.
   */
  open(scene: (status: TemplateResult) => TemplateResult): () => boolean
  close(): void
  /** Draws the scene as things stand; an open sheet stays, with what is being typed into it. */
  draw(): void
  sheet(title: string, body: SheetBody): void
  closeSheet(): void
  /** In the open sheet, else in the status line of the scene. */
  error(error: unknown): void
  /** One thing at a time: only the way back answers meanwhile. A failure is shown while the room is still open. */
  whileBusy(work: () => Promise<unknown>): Promise<void>
}

const GLOW_MS = 450
const WAYS_BACK = '[data-space-close], [data-sheet-close]'

export const spaceHotspots = <Name extends string>(
  hotspots: readonly Hotspot<Name>[],
  touch: (object: Name) => unknown,
): TemplateResult[] =>
  hotspots.map(
    ([object, label, left, top, width, height]) => html`
      <button
        class="is-hotspot"
        data-object=${object}
        aria-label=${label}
        style="left: ${left}%; top: ${top}%; width: ${width}%; height: ${height}%"
        @click=${() => touch(object)}
      ><span>${label}</span></button>
    `,
  )

/** Makes the room once; it is shown and hidden from then on. Closing it sends `spaceclose` to its host. */
export const createSpace = (id: string, label: string): RoomSpace => {
  const host = document.createElement('section')
  host.id = id
  host.className = 'overlay ispace'
  for (const [name, value] of Object.entries({ role: 'dialog', 'aria-modal': 'true', 'aria-label': label })) {
    writeAttribute(host, name, value)
  }
  document.body.append(host)

  /** One opening. */
  let shown: { scene(status: TemplateResult): TemplateResult; roleId: string } | undefined
  let sheet: { title: string; body: SheetBody; opener: Element | null; words: string } | undefined
  let told = ''
  let busy = false

  const statusLine = (name: string) => html`
    <p class=${name} role="status">${busy ? html`<span class="dots" aria-label="请稍等"><i></i><i></i><i></i></span>` : told}</p>
  `

  const sheetHtml = ({ title, body }: NonNullable<typeof sheet>) => html`
    <div class="is-sheet">
      <header class="is-sheet-head">
        <h2 class="title">${title}</h2>
        <button class="icon-button" data-sheet-close aria-label="关闭面板">${icon('close')}</button>
      </header>
      ${typeof body === 'function' ? body() : body}
      ${statusLine('is-error')}
    </div>
  `
  const draw = () => {
    if (!shown) return
    writeAttribute(host, 'aria-busy', String(busy))
    const scene = shown.scene(sheet ? html`<p class="is-feedback" role="status"></p>` : statusLine('is-feedback'))
    render(
      keyed(
        shown,
        html`
          <div class="is-scroll" ?inert=${Boolean(sheet)}>${scene}</div>
          ${sheet ? keyed(sheet, sheetHtml(sheet)) : nothing}
        `,
      ),
      host,
    )
  }

  const unsaved = createFieldKeeper(host)

  const typedWords = () =>
    [...host.querySelectorAll<HTMLTextAreaElement>('.is-sheet textarea, .is-sheet input')]
      .map(({ value }) => value)
      .join('\n')

  const closeSheet = () => {
    if (!sheet) return
    const { opener } = sheet
    unsaved.drop()
    sheet = undefined
    told = ''
    draw()
    if (opener instanceof HTMLElement) opener.focus({ preventScroll: true })
  }
  const leaveSheet = async () => {
    const left = sheet
    if (typedWords() !== left?.words && !(await askToLeave())) return
    if (sheet === left) closeSheet()
  }
  const close = () => hideOverlay(id)
  const error = (failure: unknown) => {
    if (shown) told = messageOf(failure) || '操作未完成，请重试'
    draw()
  }

  host.addEventListener('click', ({ target }) => {
    const way = (target as Element).closest(WAYS_BACK)
    if (way?.matches('[data-space-close]')) close()
    // The scene rests while a sheet is open, so a tap beside the sheet falls on the room itself.
    else if (sheet && (way || target === host)) void leaveSheet()
  })
  const restWhileBusy = (event: Event) => {
    if (!busy || (event.target as Element).closest(WAYS_BACK)) return
    event.preventDefault()
    event.stopPropagation()
  }
  for (const type of ['click', 'change', 'submit']) host.addEventListener(type, restWhileBusy, true)
  host.addEventListener('pointerdown', ({ target, clientX, clientY }) => {
    if (!(target as Element).closest('.is-hotspot')) return
    const glow = document.createElement('span')
    glow.className = 'is-glow'
    writeAttribute(glow, 'aria-hidden', 'true')
    writeStyle(glow, 'left', `${clientX}px`)
    writeStyle(glow, 'top', `${clientY}px`)
    host.append(glow)
    setTimeout(() => glow.remove(), GLOW_MS)
  })

  return {
    host,
    open(scene) {
      close()
      const opening = { scene, roleId: agent().getSettings().activeProfileId }
      shown = opening
      draw()
      showOverlay(id, {
        back() {
          // A sheet in which nothing was typed is gone at once.
          const inSheet = sheet !== undefined
          if (inSheet) void leaveSheet()
          return inSheet
        },
        hidden() {
          shown = undefined
          sheet = undefined
          told = ''
          busy = false
          host.dispatchEvent(new Event('spaceclose'))
        },
        isPlace: true,
        losesWords: unsaved.drop,
        ofRole: true,
      })
      host.querySelector<HTMLElement>('[data-space-close]')?.focus({ preventScroll: true })
      return () => shown === opening
    },
    close,
    draw,
    sheet(title, body) {
      const opener = sheet?.opener ?? document.activeElement
      told = ''
      sheet = { title, body, opener, words: '' }
      draw()
      sheet.words = typedWords()
      if (shown) unsaved.begin(shown.roleId, `${id} ${title}`)
      host.querySelector<HTMLElement>('[data-sheet-close]')?.focus({ preventScroll: true })
    },
    closeSheet,
    error,
    async whileBusy(work) {
      if (busy) return
      const opening = shown
      busy = true
      told = ''
      draw()
      try {
        await work()
      } catch (failure) {
        if (opening === shown) error(failure)
      }
      if (opening !== shown) return
      busy = false
      draw()
    },
  }
}
