import { djb2 } from '#src/runtime/basics/text-rules'
import { listOf, numberOf, recordOf } from '#src/runtime/basics/value-rules'
import { showToast } from '../overlays/toast'
import { phone } from '../phone'
import { type DraftPlace, draftPlace } from '../stored/drafts'

type Field = HTMLInputElement

/** Secrets would lie open in a draft, and sliders take effect at once. */
const FIELDS = 'textarea, select, input:not([type="password"]):not([type="file"]):not([type="range"])'

const isTicked = ({ type }: Field): boolean => type === 'checkbox' || type === 'radio'
/** The day on which words were written belongs to them, although nobody has typed it. */
const isDay = ({ type }: Field): boolean => type === 'date'
const nameOf = ({ id, name, type, value }: Field): string => id || (type === 'radio' ? `${name}=${value}` : name)
const valueIn = (field: Field): string | boolean => (isTicked(field) ? field.checked : field.value)

const fieldsIn = (form: HTMLElement): Field[] => [...form.querySelectorAll<Field>(FIELDS)].filter(nameOf)

export interface FieldKeeper {
  /**
   * The fields are filled with what is stored. Brings back what was being written there when the page ended, and keeps
   * what is changed from now on; true when something came back. A form that adds an entry says when the last one was
   * added: the page may have ended between that save and the word of it.
   */
  begin(owner: string, name: string, lastAdded?: number): boolean
  /** It has been saved or given up. */
  drop(): void
}

/** Lets the words of a form outlive the page. Its fields need ids or names. */
export const createFieldKeeper = (form: HTMLElement): FieldKeeper => {
  let place: DraftPlace | undefined
  let filled = new Map<string, string | boolean>()

  const isChanged = (field: Field) => valueIn(field) !== filled.get(nameOf(field))
  /** Tells later whether something else has been stored since. */
  const signOfFilled = (field: Field) => djb2(String(filled.get(nameOf(field))))

  const keep = () => {
    const fields = fieldsIn(form)
    if (!fields.some(isChanged)) return place?.drop()
    const kept = fields.filter((field) => isChanged(field) || isDay(field))
    const values = kept.map((field) => [nameOf(field), [valueIn(field), signOfFilled(field)]])
    place?.keep({ at: phone().clock.now(), values: Object.fromEntries(values) })
  }
  for (const event of ['input', 'change']) form.addEventListener(event, keep)

  return {
    begin(owner, name, lastAdded = 0) {
      place = draftPlace(owner, name)
      filled = new Map(fieldsIn(form).map((field) => [nameOf(field), valueIn(field)]))
      const draft = recordOf(place.read())
      const values = recordOf(draft.values)
      const keptOf = (field: Field) => listOf(values[nameOf(field)])
      const isWaiting = (field: Field) => keptOf(field)[1] === signOfFilled(field)
      const known = fieldsIn(form).filter((field) => nameOf(field) in values)
      const isOver = lastAdded >= numberOf(draft.at) || !known.some((field) => isWaiting(field) && !isDay(field))
      if (isOver) {
        place.drop()
        return false
      }
      const back = known.filter((field) => isDay(field) || isWaiting(field))
      for (const field of back) {
        const [value] = keptOf(field)
        if (isTicked(field)) field.checked = value === true
        else field.value = String(value)
      }
      // Only now, so that no listener finds half of them.
      for (const field of back) field.dispatchEvent(new Event('input', { bubbles: true }))
      showToast('上次没保存的内容还在')
      return true
    },
    drop() {
      place?.drop()
      place = undefined
    },
  }
}
