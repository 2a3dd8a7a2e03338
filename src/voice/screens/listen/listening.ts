import { render } from 'lit-html'
import { selectElement, writeText } from '#src/ui/elements'
import { addMarkup } from '#src/ui/late-screen'
import { askToLeave } from '#src/ui/overlays/form-overlay'
import { hideOverlay, isOverlayShown, showOverlay } from '#src/ui/overlays/overlays'
import markup from './listen.html?raw'
import { createPlayer } from './player'

export const SCREEN = 'vemo-listen'
const SHEET = 'listen-sheet'

const NO_SONG_YET = { title: '把喜欢的歌，放给 TA 听', subtitle: '添加歌曲，开始你们的这一刻' }

export type Listening = ReturnType<typeof createListening>

/** What the parts of the screen share: the player, the reply line, the one sheet, and whether their work still counts. */
export const createListening = (redraw: () => void) => {
  addMarkup(markup)
  const state = {
    reply: '歌声留在这里，想说的话也留在这里。',
    /** What is typed and not yet sent. */
    draft: '',
    /** Stands in the place of a song. */
    noSong: NO_SONG_YET,
    /** The share that is on its way. */
    sending: undefined as AbortController | undefined,
  }
  let epoch = 0
  let sheetHasChanges = () => false

  const say = (text: string): void => {
    state.reply = text
    redraw()
  }
  const closeSheet = (): void => hideOverlay(SHEET)

  selectElement(`#${SHEET} [data-close]`)!.addEventListener('click', async (event) => {
    if (!sheetHasChanges()) return
    event.preventDefault()
    if (await askToLeave()) closeSheet()
  })

  return {
    state,
    player: createPlayer({ changed: redraw, say }),
    redraw,
    say,

    /** A failure stands in the reply line. */
    async act(work: () => unknown, fallback = '操作失败，请再试一次'): Promise<void> {
      try {
        await work()
      } catch (error) {
        say((error as Error).message || fallback)
      }
    },

    /** The answer turns false once listening has ended or the role has changed. */
    watch(): () => boolean {
      const mine = epoch
      return () => mine === epoch
    },

    /** Nothing that is under way counts any more. */
    startAnew(reply: string): void {
      epoch += 1
      state.sending?.abort()
      Object.assign(state, { sending: undefined, draft: '', noSong: NO_SONG_YET })
      say(reply)
    },

    showSheet(title: string, body: unknown, hasChanges = () => false): void {
      if (!isOverlayShown(SCREEN)) return
      sheetHasChanges = hasChanges
      writeText('listen-sheet-title', title)
      const place = selectElement('#listen-sheet-body')!
      render(body, place)
      place.scrollTop = 0
      showOverlay(SHEET)
    },
    closeSheet,
    isBeingEdited: (): boolean => isOverlayShown(SHEET) && sheetHasChanges(),
  }
}
