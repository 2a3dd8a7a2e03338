import { selectElement, writeAttribute, writeClass } from '#src/ui/elements'
import { pages } from '#src/ui/pages'
import { currentTalk, playInCall } from '#src/ui/talk-state'
import { isAndroid } from '#src/ui/web-view/platform'
import type { GameInCall } from '#src/voice/call/talk-rules'

/** A game's page that may be opened in the middle of a talk, and is in call mode until it or the talk ends. */
export const createCallMode = (name: string, game: Omit<GameInCall, 'talkEnded'>, changed: () => void) => {
  const chatButton = selectElement(`#${name}-chat`)!
  let leave: (() => void) | undefined

  const set = (inCall: boolean): void => {
    const left = leave
    leave = inCall ? playInCall({ ...game, talkEnded: () => set(false) }) : undefined
    left?.()
    writeClass(selectElement(`#${name}-page`)!, 'in-call', inCall)
    writeAttribute(chatButton, 'hidden', inCall && isAndroid() ? null : '')
    changed()
  }

  chatButton.addEventListener('click', () => pages.openCallGameChat())
  return { set, talk: () => leave && currentTalk() }
}
