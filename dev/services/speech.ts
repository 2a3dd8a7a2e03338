import { type WebSocket, WebSocketServer } from 'ws'
import { decodePcm16, pcm16Base64 } from '#src/voice/speech/pcm-rules'
import { hum } from './hum'
import { type PracticeService, startPracticeService } from './practice-service'

export interface SpeechConnection {
  url: URL
  received: Record<string, unknown>[]
  /** For a test that wants the service to misbehave. */
  socket: WebSocket
}

export interface SpeechService extends PracticeService {
  connections: SpeechConnection[]
}

type Conversation = (message: Record<string, unknown>) => void

/** It understands no words: whatever is loud enough is taken for these. */
export const HEARD_WORDS = '今天有点想你'

const tell = (socket: WebSocket, message: object) => socket.send(JSON.stringify(message))

const speak = (socket: WebSocket): Conversation => {
  let begun = false
  return ({ text }) => {
    if (typeof text !== 'string' || (!begun && text !== ' ')) throw new Error('The first message must be a blank')
    if (text && !/\s$/.test(text)) throw new Error('A piece of text must end in a blank')
    begun = true
    if (text.trim()) tell(socket, { audio: pcm16Base64(hum(text.trim(), 24_000, 2)), isFinal: null })
    if (text) return
    tell(socket, { audio: null, isFinal: true })
    socket.close(1000)
  }
}

const listen = (socket: WebSocket, query: URLSearchParams): Conversation => {
  let loudBlocks = 0
  let silentSeconds = 0
  return ({ message_type, audio_base_64, sample_rate }) => {
    if (message_type !== 'input_audio_chunk' || sample_rate !== 16_000) throw new Error('Not a chunk of 16 kHz')
    const samples = decodePcm16(String(audio_base_64))
    if (samples.some((sample) => Math.abs(sample) > 0.05)) {
      silentSeconds = 0
      return tell(socket, { message_type: 'partial_transcript', text: HEARD_WORDS.slice(0, ++loudBlocks) })
    }
    silentSeconds += samples.length / sample_rate
    if (!loudBlocks || silentSeconds < Number(query.get('vad_silence_threshold_secs'))) return
    loudBlocks = 0
    tell(socket, { message_type: 'committed_transcript', text: HEARD_WORDS })
    tell(socket, { message_type: 'committed_transcript_with_timestamps', text: HEARD_WORDS, words: [] })
  }
}

const ENDPOINTS = [
  {
    path: /^\/v1\/text-to-speech\/[^/]+\/stream-input$/,
    format: ['output_format', 'pcm_24000'],
    token: ['single_use_token', 'speaking-'],
    converse: speak,
  },
  {
    path: /^\/v1\/speech-to-text\/realtime$/,
    format: ['audio_format', 'pcm_16000'],
    token: ['token', 'listening-'],
    converse: listen,
  },
] as const

/** The two streaming sockets of ElevenLabs. Each token of the simulated phone opens one of them, once. */
export const startSpeechService = async (): Promise<SpeechService> => {
  const sockets = new WebSocketServer({ noServer: true })
  const connections: SpeechConnection[] = []
  const usedTokens = new Set<string>()

  const admit = ({ pathname, searchParams: query }: URL) => {
    const endpoint = ENDPOINTS.find(({ path }) => path.test(pathname))
    if (!endpoint || query.get(endpoint.format[0]) !== endpoint.format[1] || !query.get('model_id')) return
    const token = query.get(endpoint.token[0]) ?? ''
    if (!token.startsWith(endpoint.token[1]) || usedTokens.has(token)) return
    usedTokens.add(token)
    return endpoint.converse
  }

  const serve = (socket: WebSocket, url: URL, converse: Conversation) => {
    const received: SpeechConnection['received'] = []
    connections.push({ url, received, socket })
    socket.on('error', () => socket.terminate())
    socket.on('message', (data) => {
      try {
        const message = JSON.parse(String(data))
        received.push(message)
        converse(message)
      } catch (error) {
        tell(socket, { message_type: 'input_error', error: (error as Error).message })
        socket.close(1008)
      }
    })
  }

  const service = await startPracticeService({
    address: 'https://speech.test',
    identify: (): unknown => undefined,
    routes: {},
    upgrade(request, stream, head) {
      const url = new URL(request.url ?? '', 'https://speech.test')
      const converse = admit(url)
      if (!converse) return void stream.end('HTTP/1.1 403 Forbidden\r\n\r\n')
      sockets.handleUpgrade(request, stream, head, (socket) => serve(socket, url, converse(socket, url.searchParams)))
    },
  })
  return {
    ...service,
    connections,
    close() {
      for (const socket of sockets.clients) socket.terminate()
      return service.close()
    },
  }
}
