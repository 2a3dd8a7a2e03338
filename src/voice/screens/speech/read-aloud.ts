import { lateScreen } from '#src/ui/late-screen'
import { userIsOnThePhone } from '#src/ui/talk-state'
import type { ReplyReader } from '../../types'
import { speechSettings } from './speech-settings'

const readers = lateScreen(() => import('./reply-reader'))

let reading: Promise<ReplyReader> | undefined

/** So that the first sentence waits for no script. */
export const prepareReadingAloud = (): void => {
  if (speechSettings.ttsEnabled) readers().catch(() => {})
}

export const stopReadingAloud = (): void => {
  reading?.then(
    (reader) => reader.cancel(),
    () => {},
  )
  reading = undefined
}

/** Null while reading aloud is off, and in a call, which has the voice to itself. */
export const readReplyAloud = (): ReplyReader | null => {
  if (!speechSettings.ttsEnabled || userIsOnThePhone()) return null
  const reader = readers().then((module) => module.createReplyReader())
  const tell = (news: (reader: ReplyReader) => void) => void reader.then(news, () => {})
  reading = reader
  return {
    push: (delta) => tell((loaded) => loaded.push(delta)),
    finish: (reply) => tell((loaded) => loaded.finish(reply)),
    cancel: () => tell((loaded) => loaded.cancel()),
  }
}
