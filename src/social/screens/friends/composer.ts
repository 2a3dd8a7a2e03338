import { html, nothing } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { createRef, ref } from 'lit-html/directives/ref.js'
import { textOf } from '#src/runtime/basics/value-rules'
import { layOnTop } from '#src/ui/back'
import { fitHeight } from '#src/ui/controls/growing-field'
import { isEnter } from '#src/ui/controls/keys'
import { type DraftPlace, draftPlace, USER } from '#src/ui/stored/drafts'
import { mentionCandidates } from '../../friends/screen-rules'
import { mentionQuery } from '../../group-rules'
import { MAX_MESSAGE_CHARS } from '../../server/reply-rules'
import { characterAvatar, memberAvatar, onSubmit, rowText } from './parts'
import type { View } from './view'

/** The place to write in a group or to a friend. Every thread keeps its own unsent text. */
export const createComposer = (view: View) => {
  const { client } = view
  const fieldRef = createRef<HTMLTextAreaElement>()
  let candidates: ReturnType<typeof mentionCandidates> = []
  let leaveTop: (() => void) | undefined
  let fitted: string | undefined

  const unsentHere = () => draftPlace(USER, `${client.state.thread?.kind}:${client.state.thread?.id}`)
  const textIn = (unsent: DraftPlace) => textOf(unsent.read())
  const queryAtCaret = ({ value, selectionStart }: HTMLTextAreaElement) => mentionQuery(value.slice(0, selectionStart))

  const offer = (names: typeof candidates) => {
    candidates = names
    leaveTop?.()
    leaveTop = names.length ? layOnTop(closeMenu) : undefined
  }
  const closeMenu = () => {
    offer([])
    view.draw()
  }

  const edited = () => {
    const field = fieldRef.value!
    const { group } = client.state
    const query = queryAtCaret(field)
    unsentHere().keep(field.value)
    offer(group && query !== undefined ? mentionCandidates(group, query) : [])
    view.draw()
  }

  const insert = (text: string, replaced = 0) => {
    const field = fieldRef.value!
    if (field.value.length - replaced + text.length > MAX_MESSAGE_CHARS) return
    field.setRangeText(text, field.selectionStart - replaced, field.selectionEnd, 'end')
    field.focus()
    edited()
  }

  /** A mention begins a word. */
  const beginMention = () => {
    const { value, selectionStart } = fieldRef.value!
    insert(/\S$/.test(value.slice(0, selectionStart)) ? ' @' : '@')
  }

  const mention = (name: string) => {
    const query = queryAtCaret(fieldRef.value!)
    insert(`@${name} `, query === undefined ? 0 : query.length + 1)
  }

  const pickFirst = (event: KeyboardEvent) => {
    if (!candidates[0] || !isEnter(event)) return
    event.preventDefault()
    mention(candidates[0].name)
  }

  const left = ({ currentTarget }: Event) =>
    setTimeout(() => (currentTarget as Element).contains(document.activeElement) || closeMenu(), 120)

  const send = () => {
    const unsent = unsentHere()
    const text = textIn(unsent)
    closeMenu()
    return client.send(text, () => {
      if (textIn(unsent) === text) unsent.drop()
    })
  }

  /** The keyboard stays up while a button beside the field is pressed. */
  const keepFocus = (event: Event) => event.target !== fieldRef.value && event.preventDefault()

  return {
    dismissMenu: () => offer([]),
    hasDraft: () => !!textIn(unsentHere()).trim(),

    /** After drawing. Measuring lays the page out, so only when the text has changed. */
    fit() {
      const field = fieldRef.value
      if (field && field.value !== fitted) fitHeight(field)
      fitted = field?.value
    },

    template() {
      const { thread, connected, busy, loading } = client.state
      if (!thread || !connected || thread.kind === 'character') return nothing
      const text = textIn(unsentHere())
      const atButton = html`<button type="button" class="icon-button" aria-label="@ 提到谁" @click=${beginMention}>@</button>`
      return html`
        <form class="social-composer" @submit=${onSubmit(view, send)} @focusout=${left} @mousedown=${keepFocus}>
          <div class="social-mentions" ?hidden=${!candidates.length}>
            ${candidates.map(
              (one) => html`
                <button type="button" class="row" @click=${() => mention(one.name)}>
                  ${'member' in one ? memberAvatar(view, one.member) : characterAvatar(view, one.character)}
                  ${rowText(one.name, one.note)}
                </button>
              `,
            )}
          </div>
          ${thread.kind === 'group' ? atButton : nothing}
          <textarea
            ${ref(fieldRef)}
            rows="1"
            maxlength=${MAX_MESSAGE_CHARS}
            placeholder="说点什么…"
            aria-label="消息"
            .value=${live(text)}
            @input=${edited}
            @keydown=${pickFirst}
          ></textarea>
          <button class="button slim" ?disabled=${busy || loading || !text.trim()}>发送</button>
        </form>
      `
    },
  }
}
