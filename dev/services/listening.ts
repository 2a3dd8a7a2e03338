/*
 * Answers a Gemini content request with a fixed transcript and tone, after checking only that the
 * first part holds WAV audio.
 */
import { GEMINI_ADDRESS } from '#src/voice/notes/listen-rules'
import { need, startPracticeService } from './practice-service'
import { HEARD_WORDS } from './speech'

export const LISTENING_KEY = 'practice-ear'

/** Stands where Gemini listens to voice notes. It understands no words, but wants a real recording. */
export const startListeningService = () =>
  startPracticeService({
    address: GEMINI_ADDRESS,
    tokenHeader: 'x-goog-api-key',
    identify: (key) => (key === LISTENING_KEY ? key : undefined),
    routes: {
      'POST /v1beta/models/:id:generateContent': ({ body }) => {
        // Any missing level of the body falls back to empty strings, which the checks below
        // refuse.
        const { mime_type = '', data = '' } = body?.contents?.[0]?.parts?.[0]?.inline_data ?? {}
        need(mime_type === 'audio/wav', 'mime_type')
        // In a WAV file the format name fills bytes 8 to 11, after RIFF and the length.
        need(Buffer.from(data, 'base64').toString('latin1', 8, 12) === 'WAVE', 'data')
        const text = JSON.stringify({ transcript: HEARD_WORDS, tone: '声音很轻，带一点笑意' })
        return { candidates: [{ content: { role: 'model', parts: [{ text }] }, finishReason: 'STOP' }] }
      },
    },
  })
