/*
 * Lists the cards of one author, or of everybody when the author is empty, and decides how many
 * are drawn. Each call of `html` filters the moments, lets go of a clip or field whose moment is
 * gone, and notes which ids it drew and whether more remain. `showMore` builds on those notes, so
 * it depends on the last draw.
 */
import { html, svg } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { agent } from '#src/ui/agent'
import { drawingHtml } from '#src/ui/pictures/drawing'
import type { Moment } from '../../types'
import type { People } from '../moments/people'
import { type CardContext, cardHtml } from './card'
import { createClips } from './clips'
import { createCommentField } from './comment-field'
import './feed.css'

const DRAWING = drawingHtml(
  120,
  svg`<circle cx="187" cy="62" r="9" fill="var(--t-lamp)" />`,
  svg`
    <path d="M1 12q174 44 348 0" />
    <path d="m62 32 58 7-8 66-58-7zM92 24l-2 16M146 40h60v70h-60zM153 47h46v44h-46zM153 84l14-14 16 15 6-5 10 8M176 30v14" />
    <path d="m232 39 58-8 9 66-58 8zM260 24l2 16" />
  `,
)

/** Only the page of all has that menu item. */
const emptyHtml = (ofOne: boolean) => html`
  <div class="empty-state mp-empty">
    ${DRAWING}
    <p class="note">还没有动态。${ofOne ? '' : '点右上角「⋯ → 催一条」让 TA 发一条，平时 TA 也会自己想发。'}</p>
  </div>
`

/**
 * The id of a clip may be that of the moment or of one of its comments.
 */
const holds = ({ id, comments }: Moment, clipId: string) => id === clipId || comments.some(({ id }) => id === clipId)

/** The cards. Pictures are heavy, so cards come one at a time as the reader nears the end; those drawn stay. */
export const createFeed = (draw: () => void) => {
  const clips = createClips(draw)
  const commentField = createCommentField(draw)
  let drawnIds = new Set<string>()
  let wanted = 1
  let hasMore = false
  let menuOf = ''

  const toggleMenu = (momentId: string) => {
    menuOf = menuOf === momentId ? '' : momentId
    draw()
  }

  // The redraw follows only when the work resolves, so work that can fail should catch it first,
  // as `toggleLike` does.
  const act: CardContext['act'] = (work) => () => void work().then(draw)

  // Gets the filtered list, so a switch to one author also ends what belonged to others. It runs
  // in the middle of a draw and therefore asks for none.
  const letGoOfMissing = (moments: Moment[]) => {
    const [clipId, commented] = [clips.playingId(), commentField.openUnder()]
    if (clipId && !moments.some((moment) => holds(moment, clipId))) clips.stop()
    if (commented && !moments.some(({ id }) => id === commented)) commentField.close()
  }

  return {
    isCommenting: () => commentField.openUnder() !== undefined,

    /** False when none was open. */
    closeMenu() {
      if (!menuOf) return false
      toggleMenu(menuOf)
      return true
    },

    showMore() {
      if (!hasMore) return
      // Counted from the cards really drawn, so several calls before the next draw still ask for
      // just one more.
      wanted = drawnIds.size + 1
      draw()
    },

    // Forgets the drawn cards so that the next list starts with one again. It does not draw; the
    // caller has to.
    reset() {
      clips.stop()
      commentField.close()
      drawnIds = new Set()
      wanted = 1
      menuOf = ''
    },

    html(authorId: string, people: People) {
      const moments = agent()
        .listMoments()
        .filter((moment) => !authorId || moment.authorId === authorId)
      letGoOfMissing(moments)
      // Reaches down to the last card drawn before, so new moments on top push none out. With a
      // and b drawn and n arriving first, the list n, a, b, c has its last drawn at 2, and three
      // are shown. When none was drawn this is -1 and `wanted` decides.
      const lastDrawn = moments.map(({ id }) => drawnIds.has(id)).lastIndexOf(true)
      const shown = moments.slice(0, Math.max(wanted, lastDrawn + 1))
      drawnIds = new Set(shown.map(({ id }) => id))
      hasMore = shown.length < moments.length
      if (!moments.length) return emptyHtml(authorId !== '')
      const context = { people, clips, commentField, menuOf, toggleMenu, act }
      return repeat(
        shown,
        ({ id }) => id,
        (moment) => cardHtml(moment, context),
      )
    },
  }
}
