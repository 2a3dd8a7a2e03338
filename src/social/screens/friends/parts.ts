import { html, nothing, svg } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { homeAvatarHtml, userPictureHtml } from '#src/ui/pictures/avatar'
import { drawingHtml } from '#src/ui/pictures/drawing'
import { displayNameOf } from '../../server/reply-rules'
import type { ServerFriend, ServerGroupCharacter, ServerMessage } from '../../types'
import type { View } from './view'

/** A picture at an address of someone else's choice is never fetched: it would tell them when the user looks. */
export const personAvatar = (person: ServerFriend, fallback = '用户') =>
  homeAvatarHtml(/^data:image\//i.test(person.avatar) ? person.avatar : '', displayNameOf(person, fallback))

export const ownName = (view: View): string =>
  view.client.state.me?.displayName.trim() || view.settings().userProfile.name.trim() || '我'

export const ownAvatar = (view: View) =>
  html`<span class="avatar">${userPictureHtml(view.settings().userProfile)}</span>`

/** The user's own roles have their pictures here; of another's role only the name is known. */
export const characterAvatar = (view: View, { userId, characterId, name }: ServerGroupCharacter) => {
  const own = userId === view.client.state.me?.userId && view.settings().profiles.find(({ id }) => id === characterId)
  return homeAvatarHtml(own ? own.character.avatar : '', name || '角色')
}

export const memberAvatar = (view: View, person: ServerFriend) =>
  person.userId === view.client.state.me?.userId ? ownAvatar(view) : personAvatar(person)

/** What the user's roles say is not. */
export const isMine = (view: View, { from, characterId }: ServerMessage): boolean =>
  !characterId && from.userId === view.client.state.me?.userId

export const rowText = (name: unknown, note?: unknown) => html`
  <span class="text"><b class="cut">${name}</b>${note ? html`<span class="note cut">${note}</span>` : nothing}</span>
`

interface Field {
  name: string
  label: string
  max: number
  placeholder?: string
  value?: string
  required?: boolean
}

export const textField = (view: View, { name, label, max, placeholder = '', value = '', required }: Field) => html`
  <input
    class="input"
    name=${name}
    aria-label=${label}
    maxlength=${max}
    placeholder=${placeholder}
    ?required=${required}
    autocomplete="off"
    autocapitalize="off"
    spellcheck="false"
    .value=${live(view.typed.get(name) ?? value)}
    @input=${(event: Event) => view.typed.set(name, (event.target as HTMLInputElement).value)}
  />
`

/** A form's listener; while a change is under way it does nothing. */
export const onSubmit = (view: View, submit: (value: (name: string) => string) => unknown) => (event: Event) => {
  event.preventDefault()
  const form = new FormData(event.currentTarget as HTMLFormElement)
  if (!view.client.state.busy) void submit((name) => String(form.get(name) ?? '').trim())
}

export const DRAWINGS = {
  windows: drawingHtml(
    120,
    svg`<path fill="var(--t-lamp)" opacity=".75" d="M92 66h26v26H92z" />`,
    svg`
      <path d="M1 116h348M70 116V54l35-28 35 28v62M62 60l43-34 43 34M92 66h26v26H92zM105 66v26M92 79h26" />
      <path d="M216 116V66l30-24 30 24v50M209 72l37-30 37 30M235 76h22v22h-22zM246 76v22M235 87h22M304 116V98" />
      <path d="M304 98c-13 0-15-14-8-20 1-13 15-13 16 0 7 6 5 20-8 20z" />
      <path stroke-dasharray="1 7" d="M148 74c20-20 42-18 58-2" />
    `,
  ),
  table: drawingHtml(
    120,
    svg`
      <path fill="var(--t-lamp)" opacity=".22" d="M162 34h26l38 48H124z" />
      <path fill="var(--t-lamp)" opacity=".75" d="M168 34a7 7 0 0 0 14 0z" />
    `,
    svg`
      <path d="M1 116h348M175 2v16M158 34a17 16 0 0 1 34 0zM116 82h118M132 82l-6 34M218 82l6 34" />
      <path d="M78 58l4 36h26v22M82 94l-2 22M272 58l-4 36h-26v22M268 94l2 22" />
      <path d="M146 71h13v5a6 6 0 0 1-13 0zM191 71h13v5a6 6 0 0 1-13 0z" />
    `,
  ),
}

export const nothingYet = (text: string, picture?: keyof typeof DRAWINGS) =>
  picture
    ? html`<div class="empty-state">${DRAWINGS[picture]}<p class="voice">${text}</p></div>`
    : html`<p class="note social-none">${text}</p>`

export const waiting = (text: string) =>
  html`<p class="note social-waiting"><span class="dots" aria-hidden="true"><i></i><i></i><i></i></span>${text}</p>`
