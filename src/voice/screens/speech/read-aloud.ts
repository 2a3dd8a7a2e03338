import { lateScreen } from '#src/ui/late-screen'
import { currentTalk, isCallActive, userIsOnThePhone } from '#src/ui/talk-state'
import type { GameVoice } from '../../call/talk-rules'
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

/** Whoever types in the chat during a call hears the answer once it is whole, unless somebody speaks just then. */
const sayInCall = (talk: GameVoice): ReplyReader => {
  const { activeCall } = talk.state
  return {
    push() {},
    finish(reply) {
      const isOn = isCallActive() && talk.state.activeCall === activeCall
      if (reply && isOn && talk.isQuiet()) talk.sayAside(() => reply, { speaking: '正在播放…', failed: '朗读失败' })
    },
    cancel() {},
  }
}

/** Null while reading aloud is off, and while the voice belongs to a talk without a call. */
export const readReplyAloud = (): ReplyReader | null => {
  const talk = currentTalk()
  if (talk && isCallActive()) return sayInCall(talk)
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
