import type { ChatMessage } from '#src/agent/types'
import { cutText } from '#src/runtime/basics/text-rules'
import { logFailure } from '#src/runtime/log-failure'
import { heedMessage } from '#src/runtime/role/own-words'
import type { Runtime } from '#src/runtime/runtime'
import type { HeardVoice, VoiceClip } from './listen-rules'

type Listen = (clip: VoiceClip) => Promise<HeardVoice>

const listenTo = async (rt: Runtime, { id, voiceNote }: ChatMessage, listen: Listen): Promise<void> => {
  const audio = await rt.chatMedia.loadChatMedia(voiceNote!.audioDataUrl)
  const [type = '', base64 = ''] = audio.slice('data:'.length).split(';base64,')
  // The name of its file takes an m4a for an mp3.
  const { transcript, tone } = await listen({ base64, mimeType: base64.startsWith('AAAA') ? 'audio/mp4' : type })
  const [heard] = rt.messages.update(
    // It may have been written anew meanwhile.
    (message) => message.id === id && Boolean(message.voiceNote?.failed),
    ({ content }) => ({
      content: transcript || content,
      voiceNote: { ...voiceNote!, tone: cutText(tone || '', 300), failed: undefined },
    }),
  )
  if (heard) heedMessage(rt, heard)
  await rt.records.persistDb()
}

/** Without a network nobody could; the recordings are still there. */
export const listenAgain = async (
  rt: Runtime,
  conversationId: string,
  listen: Listen,
  signal?: AbortSignal,
): Promise<void> => {
  const messages = rt.conversations.conversationMessages(conversationId)
  const answered = messages.map(({ role }) => role).lastIndexOf('assistant')
  const unheard = messages.slice(answered + 1).filter(({ voiceNote }) => voiceNote?.failed)
  const listening = unheard.map((message) => logFailure('[voice-note]', () => listenTo(rt, message, listen)))
  const stopped = new Promise((_, reject) => {
    signal?.addEventListener('abort', () => reject(new Error('Stopped')))
  })
  await Promise.race([Promise.all(listening), stopped])
}
