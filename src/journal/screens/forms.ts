import { html, nothing } from 'lit-html'
import { takeChosenFile } from '#src/ui/controls/files'
import { isEnter } from '#src/ui/controls/keys'
import { callLocalApi } from '#src/ui/local-api'
import { eventTimes } from '../calendar/day-rules'

/** What stands in the named fields of a form. */
export const fieldsOf = (form: HTMLFormElement): Record<string, string> =>
  Object.fromEntries([...form.querySelectorAll<HTMLInputElement>('[name]')].map(({ name, value }) => [name, value]))

export const fillFields = (form: HTMLFormElement, values: Record<string, string>): void => {
  for (const [name, value] of Object.entries(values))
    form.querySelector<HTMLInputElement>(`[name=${name}]`)!.value = value
}

/** For the `keydown` of a form: Enter in a line leads to the next field, if there is one. */
export const goOnAtEnter = (event: KeyboardEvent): void => {
  const line = event.target as HTMLElement
  const form = event.currentTarget as HTMLFormElement
  const fields = [...form.querySelectorAll<HTMLElement>('[name]')].filter(({ offsetParent }) => offsetParent)
  const next = fields[fields.indexOf(line) + 1]
  if (!isEnter(event) || !line.matches('input') || !next) return
  event.preventDefault()
  next.focus()
}

export const saveAppointment = (form: HTMLFormElement): Promise<unknown> => {
  const { date = '', time = '', duration, reminder, ...words } = fieldsOf(form)
  const body = { ...words, ...eventTimes(date, time, Number(duration)), reminderMinutes: Number(reminder) }
  return callLocalApi('/calendar-events', { method: 'POST', body })
}

/** A button that asks for a file. */
export const filePickHtml = (
  label: string,
  accept: string,
  take: (file: File) => unknown,
  camera?: 'environment',
) => html`
  <label class="button quiet jn-file">
    ${label}<input
      type="file"
      accept=${accept}
      capture=${camera ?? nothing}
      @change=${({ target }: Event) => takeChosenFile(target as HTMLInputElement, take)}
    />
  </label>
`
