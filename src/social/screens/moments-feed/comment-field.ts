/*
 * Runs the one open field for a comment, along with its reply target and its draft. The stored
 * draft is what counts: typing writes it, `html` reads it back, and `send` takes the words from
 * there instead of from the input. `open` and `isComposing` belong to the one field, but `sending`
 * is kept by moment, so a comment can be on its way while the field is open elsewhere. A
 * successful send and a cancel both end in `discard`.
 */
import { html } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { textOf } from '#src/runtime/basics/value-rules'
import { agent } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import { isEnter } from '#src/ui/controls/keys'
import { selectElement } from '#src/ui/elements'
import { showToast } from '#src/ui/overlays/toast'
import { draftPlace, USER } from '#src/ui/stored/drafts'
import { isAndroid } from '#src/ui/web-view/platform'
import { MAX_COMMENT_CHARS } from '../../moments/moment-rules'
import { focusAtEnd, openMentionPicker } from '../moments/sheets'

interface ReplyTarget {
  id: string
  name: string
}

const field = () => selectElement<HTMLInputElement>('.mp-reply input')
const draftOf = (momentId: string) => draftPlace(USER, `comment ${momentId}`)
const wordsUnder = (momentId: string) => textOf(draftOf(momentId).read())

/**
 * True when the user already has a comment here with exactly the trimmed words of the draft, which
 * means the draft was posted before it could be dropped.
 */
const isSaid = (momentId: string): boolean => {
  const moment = agent()
    .listMoments()
    .find(({ id }) => id === momentId)
  const words = wordsUnder(momentId).trim()
  return moment?.comments.some(({ authorId, content }) => authorId === 'user' && content === words) ?? false
}

/** The one open field for a comment. What was typed under a moment waits there until it is sent or cancelled. */
export const createCommentField = (draw: () => void) => {
  const sending = new Set<string>()
  /** Moments whose field was open since the page began: what is on its way there will tell how it ends. */
  const seen = new Set<string>()
  let open: { momentId: string; replyTo?: ReplyTarget } | undefined
  let isComposing = false

  // Leaves the draft in place. The composing flag is reset here because an input that goes away
  // may never report the end of its composition.
  const close = () => {
    field()?.blur()
    open = undefined
    isComposing = false
  }

  const show = (momentId: string, replyTo?: ReplyTarget) => {
    close()
    // The last page may have ended between the save and the word of it.
    if (!seen.has(momentId) && isSaid(momentId)) draftOf(momentId).drop()
    // From now on the check above is skipped, so words typed later that repeat an earlier comment
    // are not thrown away.
    seen.add(momentId)
    open = { momentId, replyTo }
    // The input exists only after the draw, so it is looked up afterwards.
    draw()
    const input = field()
    if (input) focusAtEnd(input)
  }

  const discard = (momentId: string) => {
    draftOf(momentId).drop()
    // A send that ends under one moment must not shut the field the user has since opened under
    // another.
    if (open?.momentId === momentId) close()
    draw()
  }

  const send = async (momentId: string) => {
    if (isAndroid() && isComposing) return showToast('请先确认输入法候选字，再发送')
    const text = wordsUnder(momentId).trim()
    if (!text || sending.has(momentId)) return
    // Read before the work begins, so that moving to another comment cannot change whom this one
    // answers.
    const replyTo = open?.replyTo
    sending.add(momentId)
    draw()
    await attempt(async () => {
      await agent().addMomentComment(momentId, text, replyTo)
      // Reached only when the agent has taken the comment. After a failure the draft stays, and
      // the field unlocks with the words still in it.
      discard(momentId)
    }, '评论失败')
    sending.delete(momentId)
    draw()
  }

  const composing = (on: boolean) => () => {
    isComposing = on
  }

  /** Android would take the keyboard away between press and release, and the button would move from under the finger. */
  const keepFocus = (event: Event) => {
    if (isAndroid()) event.preventDefault()
  }

  return {
    close,
    openUnder: () => open?.momentId,

    toggle(momentId: string) {
      if (open?.momentId !== momentId) return show(momentId)
      close()
      draw()
    },

    answer(momentId: string, replyTo: ReplyTarget) {
      const draft = wordsUnder(momentId)
      const addressed = open?.momentId === momentId ? open.replyTo : undefined
      const before = `@${(addressed ?? replyTo).name} `
      draftOf(momentId).keep(`@${replyTo.name} ${draft.startsWith(before) ? draft.slice(before.length) : draft}`)
      show(momentId, replyTo)
    },

    // Called for the open moment only, as the hint takes its reply target from `open`. `live`
    // compares with what the input really holds, so a draft changed by `answer` reaches it even
    // after typing.
    html(momentId: string, authorName: string) {
      const hint = open?.replyTo ? `回复 ${open.replyTo.name}` : `评论 ${authorName}`
      return html`
        <div class="mp-reply">
          <span class="mp-hint small cut">${hint}</span>
          <button class="mp-at" ?disabled=${sending.has(momentId)} @click=${() => openMentionPicker(field()!)}>@</button>
          <input
            class="input"
            aria-label=${hint}
            placeholder="说点什么…"
            enterkeyhint="send"
            maxlength=${MAX_COMMENT_CHARS}
            ?readonly=${sending.has(momentId)}
            .value=${live(wordsUnder(momentId))}
            @input=${({ target }: Event) => draftOf(momentId).keep((target as HTMLInputElement).value)}
            @keydown=${(event: KeyboardEvent) => isEnter(event) && !isComposing && send(momentId)}
            @compositionstart=${composing(true)}
            @compositionend=${composing(false)}
            @blur=${composing(false)}
          />
          <button class="button slim" ?disabled=${sending.has(momentId)} @mousedown=${keepFocus} @click=${() => send(momentId)}>发送</button>
          <button class="mp-cancel" @click=${() => discard(momentId)}>取消</button>
        </div>
      `
    },
  }
}

export type CommentField = ReturnType<typeof createCommentField>
