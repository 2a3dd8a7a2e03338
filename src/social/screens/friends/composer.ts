import { html, nothing } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { createRef, ref } from 'lit-html/directives/ref.js'
import { recordOf, textOf } from '#src/runtime/basics/value-rules'
import { layOnTop } from '#src/ui/back'
import { fitHeight } from '#src/ui/controls/growing-field'
import { isEnter } from '#src/ui/controls/keys'
import { type DraftPlace, draftPlace, USER } from '#src/ui/stored/drafts'
import { mentionCandidates } from '../../friends/screen-rules'
import { mentionQuery } from '../../group-rules'
import { MAX_MESSAGE_CHARS } from '../../server/reply-rules'
import { compareSeq } from '../../server/seq-rules'
import type { ServerMessage } from '../../types'
import { characterAvatar, isMine, memberAvatar, onSubmit, rowText } from './parts'
import type { View } from './view'

/** The place to write in a group or to a friend. Every thread keeps its own unsent text. */
export const createComposer = (view: View) => {
  const { client } = view
  const fieldRef = createRef<HTMLTextAreaElement>()
  let candidates: ReturnType<typeof mentionCandidates> = []
  let leaveTop: (() => void) | undefined
  let fitted: string | undefined

  const unsentHere = () => draftPlace(USER, `${client.state.thread?.kind}:${client.state.thread?.id}`)
  /** Of a text that was sent: `after` names the talk's newest message then. A text that is changed is a new one. */
  const sentIn = (unsent: DraftPlace) => recordOf(unsent.read())
  const textIn = (unsent: DraftPlace) => textOf(sentIn(unsent).sent ?? unsent.read())

  /** The answer may have been lost, and the phone may have ended the app since. */
  const hasArrived = (unsent: DraftPlace) => {
    const { sent, after } = sentIn(unsent)
    const said = textOf(sent).trim()
    const isIt = (message: ServerMessage) =>
      message.body === said && isMine(view, message) && compareSeq(message.seq, textOf(after)) > 0
    // Sent before the talk had been fetched, the same words may be of any earlier day.
    return after !== undefined && client.state.messages.some(isIt)
  }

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
    const unsent = unsentHere()
    if (field.value !== textIn(unsent)) unsent.keep(field.value)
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
    unsent.keep({ sent: text, after: client.newestSeq() })
    closeMenu()
    return client.send(text, () => {
      if (sentIn(unsent).sent === text) unsent.drop()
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
      const unsent = unsentHere()
      if (hasArrived(unsent)) unsent.drop()
      const text = textIn(unsent)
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
