import { html, nothing, render } from 'lit-html'
import { keyed } from 'lit-html/directives/keyed.js'
import { agent } from '#src/ui/agent'
import { fitHeight } from '#src/ui/controls/growing-field'
import { selectElement } from '#src/ui/elements'
import { callLocalApi } from '#src/ui/local-api'
import { dialogs } from '#src/ui/overlays/dialog'
import { askToLeave } from '#src/ui/overlays/form-overlay'
import type { GameVoice } from '#src/voice/call/talk-rules'
import { IMPRINT_DECK } from '../../games/imprints/imprint-deck-rules'
import {
  fillImprintNames,
  type ImprintWish,
  imprintKindLabels,
  pickImprintCard,
} from '../../games/imprints/imprint-rules'
import { playerFaceHtml, playerNames } from '../players'
import { createBreathingTimer } from './breathing-timer'
import { fingerprintHtml } from './fingerprint'
import { createRotation, type DrawnCard, hasUnsavedWords, keepWords, type Table } from './table'

const WORDS = {
  truth: {
    sub: '回答不必漂亮，只要是真的。',
    placeholder: '可以写下来，也可以只当面说给他听……',
    complete: '留下这一枚',
    unwritten: '只当面说给了对方。',
  },
  action: {
    sub: '完成的方式由你决定，不需要证明给谁看。',
    placeholder: '可以记下完成后的感受，也可以留空……',
    complete: '我完成了',
    unwritten: '已经完成。',
  },
}

const FINISHED: Partial<Record<DrawnCard['state'], string>> = {
  completed: '这一枚已经留下。',
  skipped: '没有惩罚。只是这里留了一小块空白。',
}

const SPOKEN = { speaking: '正在把这枚印记说给你听…', failed: '这次只留下了文字' }

/** Longer cards are for reading, not for one glance. */
const LONG_PROMPT = 44

interface StageOptions {
  table(): Table
  wish: ImprintWish
  /** The talk during which the game is played. */
  talk(): GameVoice | undefined
  /** A card was drawn and wants to be seen. */
  drawn(): void
  recorded(): void
}

/** Where a card is faced. It stays until it is recorded, so the role's answer always finds it. */
export const createStage = ({ table, wish, talk, drawn, recorded }: StageOptions) => {
  const stage = selectElement('#imprint-stage')!
  const rotation = createRotation()
  const { stopImprintTimer, timerHtml } = createBreathingTimer(() => draw())

  const drawImprintCard = (): void => {
    if (table().card?.state === 'submitting') {
      drawn()
      return
    }
    const picked = pickImprintCard([...IMPRINT_DECK, ...table().library], wish, rotation.recent(), Math.random)
    if (!picked) return
    rotation.rememberImprintCard(picked.id)
    table().card = {
      kind: picked.kind,
      level: picked.level,
      prompt: fillImprintNames(picked.text, playerNames()),
      actor: rotation.turn(),
      round: (table().card?.round ?? 0) + 1,
      state: 'open',
      answer: '',
      failure: '',
    }
    keepWords(table())
    stopImprintTimer()
    drawn()
  }

  /** The card is busy until `answer` has come and is stored; after a failure it is open again. */
  const recordImprint = async (status: 'completed' | 'skipped', answer: (at: Table) => Promise<string> | string) => {
    const at = table()
    const card = at.card!
    const { kind, actor, level, prompt } = card
    // A role would take "你" for itself.
    const name = playerNames()[actor].replace(/^你$/, '用户')
    Object.assign(card, { state: 'submitting', failure: '' })
    stopImprintTimer()
    try {
      const body = { characterId: at.roleId, kind, actor, level, prompt, answer: await answer(at), status }
      await callLocalApi('/relationship-imprints', { method: 'POST', body })
      at.sessionLines = [...at.sessionLines, `${name}面对“${prompt}”：${body.answer}`].slice(-6)
      card.state = status
      keepWords(at)
      rotation.passTurn(actor)
      recorded()
    } catch (error) {
      card.state = 'open'
      throw error
    } finally {
      draw()
    }
  }

  /** On a small screen the role's words would lie under the buttons. */
  const showAnswer = (card: DrawnCard): void => {
    draw()
    if (card === table().card)
      selectElement('#imprint-ai-answer')!.scrollIntoView({ behavior: 'smooth', block: 'nearest' })
  }

  /** What the role has said stays with the card, so that a failed save does not ask it again. */
  const askRole = async (card: DrawnCard, { roleId, sessionLines }: Table): Promise<string> => {
    const question = { characterId: roleId, prompt: card.prompt, kind: card.kind, history: sessionLines }
    const voice = talk()
    const ask = async () =>
      (await agent().relationshipGameReply({ ...question, mode: voice ? 'voice' : '' })).text.trim() || '……'
    const thinking = `${playerNames().assistant}在看这枚印记…`
    showAnswer(card)
    card.answer ||= await (voice?.sayAside(ask, { thinking, ...SPOKEN }) ?? ask())
    showAnswer(card)
    return card.answer
  }

  const completeImprint = (card: DrawnCard): Promise<void> =>
    recordImprint('completed', (at) =>
      card.actor === 'assistant' ? askRole(card, at) : card.answer.trim() || WORDS[card.kind].unwritten,
    ).catch((error: Error) => {
      card.failure = `⚠ ${error.message || '这一枚暂时没有留下'}`
      showAnswer(card)
    })

  const skipImprint = (): Promise<void> =>
    recordImprint('skipped', () => '暂时留白').catch((error: Error) => dialogs.alert(error.message))

  const next = async (card: DrawnCard): Promise<void> => {
    if (!hasUnsavedWords(card) || (await askToLeave())) drawImprintCard()
  }

  const userAnswerHtml = (card: DrawnCard) => html`
    <div id="imprint-user-answer" ?hidden=${card.actor !== 'user' || (Boolean(FINISHED[card.state]) && !card.answer.trim())}>
      <textarea
        class="voice"
        id="imprint-answer"
        rows="2"
        maxlength="2000"
        aria-label="你的回答"
        placeholder=${WORDS[card.kind].placeholder}
        ?readonly=${card.state !== 'open'}
        .value=${card.answer}
        @input=${({ target }: Event) => {
          card.answer = (target as HTMLTextAreaElement).value
          card.settledAnswer = card.answer
          keepWords(table())
          fitHeight(target as HTMLTextAreaElement)
        }}
      ></textarea>
    </div>
  `

  const roleAnswerHtml = (card: DrawnCard) => {
    const { actor, answer, failure, state } = card
    const said = actor === 'assistant' && answer
    const thinking = actor === 'assistant' && state === 'submitting' && !answer
    return html`
      <div id="imprint-ai-answer" class=${thinking ? 'thinking' : ''} aria-live="polite" ?hidden=${!said && !thinking && !failure}>
        ${thinking ? html`<span class="dots"><i></i><i></i><i></i></span>${playerNames().assistant}在想……` : nothing}
        ${said ? html`<p class="voice">${said}</p>` : nothing}
        ${failure ? html`<p class="note">${failure}</p>` : nothing}
      </div>
    `
  }

  const buttonsHtml = (card: DrawnCard) => {
    const { actor, kind, state } = card
    const complete = actor === 'user' ? WORDS[kind].complete : `让 ${playerNames().assistant} 回应`
    const finished = FINISHED[state]
    return html`
      <footer class="composer save ${finished ? 'finished' : ''}">
        <button class="button plain" id="imprint-skip" ?disabled=${state !== 'open'} @click=${skipImprint}>暂时留白</button>
        <button class="button ${finished ? '' : 'plain'}" id="imprint-next" ?disabled=${state === 'submitting'} @click=${() => next(card)}>${finished ? '下一枚' : '换一枚'}</button>
        <button class="button ${finished ? 'plain' : ''}" id="imprint-complete" ?disabled=${state !== 'open'} @click=${() => completeImprint(card)}>
          <span class="cut">${state === 'completed' ? '已留下' : complete}</span>
        </button>
      </footer>
    `
  }

  const cardHtml = (card: DrawnCard) => {
    const { actor, kind, prompt, round, state } = card
    return html`
      <div class="imprint-turn">
        ${playerFaceHtml(actor, !FINISHED[state])}
        <div class="text">
          <p class="small" id="imprint-turn-label">${actor === 'user' ? '这一枚落在你这里' : '把这一枚交给他'}</p>
          <p class="title cut" id="imprint-turn-name">轮到 ${playerNames()[actor]}</p>
        </div>
        <p class="note voice" id="imprint-round">第 ${round} 枚</p>
      </div>
      <article class="imprint-card ${state}">
        ${fingerprintHtml(prompt)}
        <p class="note" id="imprint-kind">${imprintKindLabels[kind]}印记</p>
        <p class="say ${prompt.length > LONG_PROMPT ? 'long' : ''}" id="imprint-prompt">${prompt}</p>
        <p class="small imprint-clauses" id="imprint-card-sub">${WORDS[kind].sub}</p>
      </article>
      ${userAnswerHtml(card)} ${roleAnswerHtml(card)}
      <p class="note" id="imprint-finished" role="status" ?hidden=${!FINISHED[state]}>${FINISHED[state]}</p>
      ${state === 'open' ? timerHtml() : nothing} ${buttonsHtml(card)}
    `
  }

  const draw = (): void => {
    const { card } = table()
    render(card ? keyed(card, cardHtml(card)) : nothing, stage)
  }

  /** Spoken words go after those that stand there, typed ones too. */
  const putSpeechIntoImprint = (text: string, final: boolean): void => {
    const card = table().card!
    const field = selectElement<HTMLTextAreaElement>('#imprint-answer')!
    card.answer = `${card.settledAnswer ?? ''} ${text}`.trim()
    if (final) card.settledAnswer = card.answer
    keepWords(table())
    field.value = card.answer
    fitHeight(field)
    talk()?.setVoiceStatus(final ? '这句话已经落进印记里' : `正在写进印记：${text.slice(-18)}`)
  }

  /** Words that stand there already get the room they had. */
  const fit = (): void => {
    const field = selectElement<HTMLTextAreaElement>('#imprint-answer')
    if (field) fitHeight(field)
  }

  return {
    draw,
    fit,
    imprintAcceptsSpeech: (): boolean => table().card?.actor === 'user' && table().card?.state === 'open',
    putSpeechIntoImprint,
    drawImprintCard,
    stopImprintTimer,
    /** Words that are not stored yet, or an answer that is on its way. */
    isInTheMiddle: (): boolean => table().card?.state === 'submitting' || hasUnsavedWords(table().card),
  }
}
