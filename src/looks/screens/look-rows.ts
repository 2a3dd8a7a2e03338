/*
 * Builds the lit-html pieces of the look settings and prepares the pictures chosen there. The rows
 * and wells keep no state: they show the values passed in and report a change through a callback,
 * so the caller must store it and draw again. `live` compares with what the control really holds,
 * so a redraw also corrects a control that the person has moved. Only the picture chooser
 * remembers something: the taker given at its latest opening.
 */
import { html, nothing } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { readPicture, takeChosenFile } from '#src/ui/controls/files'
import './look-rows.css'

/** What the sections of 外观 are made of. */

const fieldValue = ({ target }: Event): string => (target as HTMLInputElement).value

interface SliderRow {
  /**
   * Also names the element with the figures: `blur` gives `blur-value`.
   */
  id?: string
  label: string
  value: number
  /** The value in words. */
  shown: string
  min?: number
  max: number
  step?: number
  disabled?: boolean
  /** Words for both ends of the track. */
  ends?: [string, string]
  param?: string
  /**
   * Runs at each step of a drag, so it may be called many times before `release`, which runs once
   * the value is settled.
   */
  move(value: number): void
  release?(value: number): void
}

/**
 * The style's `--at` is the thumb's place in percent: with min 10, max 30 and value 15 it is 25%.
 * `max` must differ from `min`, or the division has no usable result. In the template min, max and
 * step stand before the value, because a range input clamps its value to the limits it has at that
 * moment.
 */
export const sliderRow = ({
  id,
  label,
  value,
  shown,
  min = 0,
  max,
  step = 1,
  disabled,
  ends,
  param,
  move,
  release,
}: SliderRow) => html`
  <label class="look-slider">
    <span class="note">${label}</span>
    <input type="range" class="slider" id=${id ?? nothing} data-bg-param=${param ?? nothing} min=${min} max=${max} step=${step}
      style="--at: ${((value - min) / (max - min)) * 100}%" .value=${live(String(value))} ?disabled=${disabled} aria-label=${label}
      @input=${(event: Event) => move(Number(fieldValue(event)))} @change=${(event: Event) => release?.(Number(fieldValue(event)))} />
    <span class="note figures" id=${id ? `${id}-value` : nothing}>${shown}</span>
    ${ends ? html`<span class="look-ends small"><span>${ends[0]}</span><span>${ends[1]}</span></span>` : nothing}
  </label>`

export const switchRow = (id: string, label: string, hint: string, on: boolean, turn: (on: boolean) => void) => html`
  <label class="look-row">
    <span class="text">${label}<span class="small">${hint}</span></span>
    <input type="checkbox" class="switch" role="switch" id=${id} .checked=${live(on)}
      @change=${({ target }: Event) => turn((target as HTMLInputElement).checked)} />
  </label>`

export const colorWell = (
  label: string,
  color: string,
  choose: (color: string) => void,
  { disabled = false, picture = '' } = {},
) => {
  // Bound to both `input` and `change`, so `choose` can get the same colour twice and must bear
  // repetition.
  const take = (event: Event) => choose(fieldValue(event))
  return html`<input type="color" class="look-well ${picture && 'pictured'}" style=${picture ? `background-image: ${picture}` : nothing} aria-label="${label}颜色" .value=${live(color)} ?disabled=${disabled} @input=${take} @change=${take} />`
}

/** `image` is a value for `background-image`. */
export const thumbnail = (image: string) => html`<span class="look-thumb" style="background-image: ${image}"></span>`

export const smallButton = (label: string, press: () => unknown, disabled = false, id?: string) =>
  html`<button class="button slim quiet" id=${id ?? nothing} ?disabled=${disabled} @click=${press}>${label}</button>`

/** A field for pictures. What is to be done with the file is settled when the chooser opens, not when it returns. */
export const createPictureChooser = () => {
  let take: ((file: File) => unknown) | undefined
  const chosen = ({ target }: Event) => takeChosenFile(target as HTMLInputElement, (file) => take?.(file))
  return {
    field: (id: string) => html`<input type="file" id=${id} accept="image/*" hidden @change=${chosen} />`,
    // The taker is set before the click and serves every field of this chooser, so a later opening
    // replaces it.
    open(id: string, taker: (file: File) => unknown) {
      take = taker
      document.getElementById(id)?.click()
    },
  }
}

const MOST_BYTES = 30 * 1024 * 1024

/** A background as a JPEG's data URL. It fails with a sentence for the person. */
export const readBackground = async (file: Blob, maxSide: number, quality: number): Promise<string> => {
  // The size is tested before the picture is read; exactly 31,457,280 bytes still passes.
  if (file.type.startsWith('image/') && file.size > MOST_BYTES) throw new Error('图片太大了，请选 30 MB 以内的')
  return readPicture(file, { maxSide, quality })
}
