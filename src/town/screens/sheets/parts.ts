import { html, nothing } from 'lit-html'
import { icon } from '#src/ui/icons/icon'
import type { IconName } from '#src/ui/icons/names'
import type { CityPlace } from '../../types'
import { faceHtml } from '../look/faces'
import { townIcon } from '../look/town-look'
import { nameOf, personOf, type Town } from './town'

/** A sign of a given text: those who hear the page hear it, the others see its drawing. */
export const sign = (text: string, drawing: unknown) => html`<span class="sign">${text} ${drawing}</span>`

export const opensSign = (text = '↗') => sign(text, icon('arrow'))

/** The drawing of a place: a home has that of its residence, an own place a glint. */
export const placeIcon = ({ id, district, locked, residenceKind }: CityPlace) => {
  if (locked) return icon('lock')
  if (residenceKind) return townIcon(residenceKind === 'penthouse' ? 'glint' : residenceKind)
  return townIcon(district === 'custom' ? 'glint' : id)
}

export const placeSign = (place: CityPlace) => sign(place.locked ? '⌑' : place.icon || '✧', placeIcon(place))

export const faceOf = (town: Town, id: string) =>
  faceHtml(personOf(town, id) ?? { id, name: nameOf(town, id), avatar: '' })

export const note = (text: string) => html`<p class="small ct-aside">${text}</p>`

export const emptyHtml = (text: string, title = '', drawing: unknown = nothing) => html`
  <div class="ct-nothing">
    ${drawing}${title ? html`<h3 class="voice">${title}</h3>` : nothing}
    <p class="note">${text}</p>
  </div>
`

/** A row that leads on. */
export const rowHtml = (leading: unknown, text: string, more: unknown, open: () => void) => html`
  <button class="row opens" @click=${open}>
    ${leading}<span class="text"><span>${text}</span>${more ? html`<span class="small">${more}</span>` : nothing}</span>
  </button>
`

export const menuRow = (
  signText: string,
  drawing: IconName | ReturnType<typeof townIcon>,
  text: string,
  open: () => void,
) => rowHtml(sign(signText, typeof drawing === 'string' ? icon(drawing) : drawing), text, '', open)

/** The fields by their names. */
export const fieldsOf = (form: EventTarget | null): Record<string, string> =>
  Object.fromEntries([...new FormData(form as HTMLFormElement)].map(([name, value]) => [name, String(value)]))

/** A form whose one button stores it; what goes wrong is told below. */
export const formHtml = (
  save: (fields: Record<string, string>) => void,
  fields: unknown,
  button: string,
  more: unknown = nothing,
) => {
  const submit = (event: Event) => {
    event.preventDefault()
    save(fieldsOf(event.target))
  }
  return html`
    <form class="ct-form" @submit=${submit}>
      ${fields}
      <button class="button wide">${button}</button>
      <p class="told ct-form-status" role="status"></p>
    </form>
    ${more}
  `
}
