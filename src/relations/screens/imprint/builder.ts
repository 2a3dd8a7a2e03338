import { html, nothing, render } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { textOf } from '#src/runtime/basics/value-rules'
import { agent } from '#src/ui/agent'
import { followRole } from '#src/ui/controls/follow-role'
import { fitHeight } from '#src/ui/controls/growing-field'
import { selectElement, writeAttribute } from '#src/ui/elements'
import { callLocalApi } from '#src/ui/local-api'
import { dialogs } from '#src/ui/overlays/dialog'
import { type DraftPlace, draftPlace } from '#src/ui/stored/drafts'
import { IMPRINT_DECK } from '../../games/imprints/imprint-deck-rules'
import {
  fillImprintNames,
  type ImprintSuggestion,
  imprintKindLabels,
  imprintLevelLabel,
  readImprintKind,
} from '../../games/imprints/imprint-rules'
import type { RelationshipQuestion } from '../../types'
import { playerNames } from '../players'
import type { Table } from './table'

const BANK = '/relationship-questions'

const tell = (error: Error): Promise<void> => dialogs.alert(error.message)

/** The button rests while its work runs. */
const pressed = (work: () => Promise<void>) => async (event: Event) => {
  const button = event.currentTarget as HTMLButtonElement
  button.disabled = true
  await work().catch(tell)
  button.disabled = false
}

const sortOf = ({ kind, level }: ImprintSuggestion): string =>
  `${imprintKindLabels[kind]} · ${imprintLevelLabel(level)}`

/** The cards that the two write themselves. */
export const createBuilder = (table: () => Table) => {
  const kindField = selectElement<HTMLSelectElement>('#imprint-compose-kind')!
  const levelField = selectElement<HTMLSelectElement>('#imprint-compose-level')!
  const textField = selectElement<HTMLTextAreaElement>('#imprint-compose-text')!
  const proposeButton = selectElement('#imprint-ai-create')!

  let draft: DraftPlace | undefined

  const chosen = () => ({ kind: readImprintKind(kindField.value), level: Number(levelField.value) })

  const written = (): void => {
    fitHeight(textField)
    draft?.keep(textField.value)
  }
  const write = (text: string): void => {
    textField.value = text
    written()
  }

  const loadImprintQuestions = async (): Promise<void> => {
    const at = table()
    at.library = await callLocalApi(BANK).catch(() => [])
    // The page may have ended between the save and the word of it.
    if (at.library.some(({ text }) => text === textField.value.trim())) write('')
    draw()
  }

  const onSaveImprintQuestion = async (): Promise<void> => {
    const text = textField.value
    if (!text.trim()) return textField.focus()
    await callLocalApi(BANK, { method: 'POST', body: { ...chosen(), text, source: 'user' } })
    if (textField.value === text) write('')
    await loadImprintQuestions()
  }

  const onProposeImprints = async (): Promise<void> => {
    const at = table()
    // The role is told the last ones only: these should be the newest.
    const cards = [...IMPRINT_DECK, ...[...at.library].reverse()]
    const existing = cards.map(({ text }) => fillImprintNames(text, playerNames()))
    at.proposing = true
    draw()
    try {
      at.suggestions = await agent().relationshipQuestionSuggestions({ ...chosen(), existing, characterId: at.roleId })
    } catch (error) {
      if (at === table()) void tell(error as Error)
    }
    at.proposing = false
    draw()
  }

  const edit = ({ kind, level, text }: ImprintSuggestion): void => {
    kindField.value = kind
    levelField.value = String(level)
    write(text)
    textField.focus()
  }

  const accept = async (suggestion: ImprintSuggestion): Promise<void> => {
    const at = table()
    await callLocalApi(BANK, { method: 'POST', body: { ...suggestion, source: 'assistant' } })
    at.suggestions = at.suggestions.filter((other) => other !== suggestion)
    await loadImprintQuestions()
  }

  const remove = async ({ id }: RelationshipQuestion): Promise<void> => {
    await callLocalApi(`${BANK}/${encodeURIComponent(id)}`, { method: 'DELETE' })
    await loadImprintQuestions()
  }

  const suggestionHtml = (suggestion: ImprintSuggestion) => html`
    <article class="imprint-entry">
      <p class="voice">${suggestion.text}</p>
      <div class="imprint-entry-foot">
        <span class="small">${sortOf(suggestion)}</span>
        <button class="reach" @click=${() => edit(suggestion)}>放进编辑框</button>
        <button class="reach imprint-accept" @click=${pressed(() => accept(suggestion))}>确认加入</button>
      </div>
    </article>
  `

  const questionHtml = (question: RelationshipQuestion) => html`
    <article class="imprint-entry">
      <p class="voice">${question.text}</p>
      <div class="imprint-entry-foot">
        <span class="small">${sortOf(question)} · ${question.source === 'assistant' ? 'TA 提议' : '你写下'}</span>
        <button class="reach" @click=${pressed(() => remove(question))}>删除</button>
      </div>
    </article>
  `

  const renderImprintSuggestions = ({ suggestions, proposing }: Table): void => {
    const label = proposing ? `${playerNames().assistant}在写…` : '让 TA 提议三枚'
    render(
      html`${proposing ? html`<span class="dots"><i></i></span>` : nothing}<span class="cut">${label}</span>`,
      proposeButton,
    )
    writeAttribute(proposeButton, 'disabled', proposing ? '' : null)
    writeAttribute(selectElement('#imprint-suggestion-title')!, 'hidden', suggestions.length ? null : '')
    render(
      repeat(suggestions, (one) => one, suggestionHtml),
      selectElement('#imprint-suggestions')!,
    )
  }

  const renderImprintLibrary = ({ library }: Table): void => {
    render(
      library.length
        ? html`<div class="group">${repeat(library, ({ id }) => id, questionHtml)}</div>`
        : html`<p class="note">还没有自定义印记。<br />第一枚可以由你写，也可以让 TA 先提议。</p>`,
      selectElement('#imprint-library')!,
    )
  }

  const draw = (): void => {
    renderImprintSuggestions(table())
    renderImprintLibrary(table())
  }

  followRole((roleId) => {
    draft = draftPlace(roleId, 'imprint')
    write(textOf(draft.read()))
  })
  textField.addEventListener('input', written)
  proposeButton.addEventListener('click', onProposeImprints)
  selectElement('#imprint-save-question')!.addEventListener('click', pressed(onSaveImprintQuestion))

  return { loadImprintQuestions, fit: () => fitHeight(textField) }
}
