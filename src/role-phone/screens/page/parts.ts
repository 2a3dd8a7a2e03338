import { html } from 'lit-html'
import { clockText, monthDayOf, weekdayOf } from '#src/runtime/basics/date-rules'
import { takeChosenFile } from '#src/ui/controls/files'

const TICK_MS = 30_000

/** One of the drawings in phone-page.html. */
export const appIcon = (name: string) =>
  html`<svg class="icon" aria-hidden="true"><use href="#i-app-${name}"></use></svg>`

export const tileHtml = (name: string) =>
  html`<span class="ph-tile" data-tile=${name === 'clock' ? 'timeface' : name}>${appIcon(name)}</span>`

export const clockHtml = (now = new Date()) =>
  html`<time>${clockText(now.getTime())}</time><p>${monthDayOf(now)}${weekdayOf(now)}</p>`

/** Keeps a clock going until the answer is called. */
export const keepTicking = (draw: () => void): (() => void) => {
  const timer = setInterval(() => document.hidden || draw(), TICK_MS)
  return () => clearInterval(timer)
}

/** A button that asks for a file. The same file can be chosen twice. */
export const pickerHtml = (classes: string, face: unknown, accept: string, take: (file: File) => unknown) => {
  const chosen = ({ target }: Event) => takeChosenFile(target as HTMLInputElement, take)
  return html`<label class="ph-picker ${classes}">${face}<input type="file" accept=${accept} @change=${chosen} /></label>`
}
