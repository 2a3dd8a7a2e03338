import { recordOf } from '#src/runtime/basics/value-rules'
import { showToast } from '../overlays/toast'
import { type DraftPlace, draftPlace } from '../stored/drafts'

type Field = HTMLInputElement
type Values = Record<string, string | boolean>

/** Secrets would lie open in a draft, and sliders take effect at once. */
const FIELDS = 'textarea, select, input:not([type="password"]):not([type="file"]):not([type="range"])'

const isTicked = ({ type }: Field): boolean => type === 'checkbox' || type === 'radio'
const nameOf = ({ id, name, type, value }: Field): string => id || (type === 'radio' ? `${name}=${value}` : name)

const fieldsIn = (form: HTMLElement): Field[] => [...form.querySelectorAll<Field>(FIELDS)].filter(nameOf)
const valuesIn = (form: HTMLElement): Values =>
  Object.fromEntries(fieldsIn(form).map((field) => [nameOf(field), isTicked(field) ? field.checked : field.value]))

export interface FieldKeeper {
  /**
   * The fields are filled with what is stored. Brings back what was being written there when the page ended, and keeps
   * what is changed from now on; true when something came back.
   */
  begin(owner: string, name: string): boolean
  /** It has been saved or given up. */
  drop(): void
}

/** Lets the words of a form outlive the page. Its fields need ids or names. */
export const createFieldKeeper = (form: HTMLElement): FieldKeeper => {
  let place: DraftPlace | undefined
  let filled: Values = {}

  const keep = () => {
    const changed = Object.entries(valuesIn(form)).filter(([name, value]) => value !== filled[name])
    place?.keep(changed.length && Object.fromEntries(changed))
  }
  for (const event of ['input', 'change']) form.addEventListener(event, keep)

  return {
    begin(owner, name) {
      place = draftPlace(owner, name)
      filled = valuesIn(form)
      const draft = recordOf(place.read())
      const back = fieldsIn(form).filter((field) => nameOf(field) in draft)
      for (const field of back) {
        const value = draft[nameOf(field)]
        if (isTicked(field)) field.checked = value === true
        else field.value = String(value)
      }
      // Only now, so that no listener finds half of them.
      for (const field of back) field.dispatchEvent(new Event('input', { bubbles: true }))
      if (back.length) showToast('上次没保存的内容还在')
      return back.length > 0
    },
    drop() {
      place?.drop()
      place = undefined
    },
  }
}
