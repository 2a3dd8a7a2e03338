/*
 * Speaks text while it is still being written: chunks are cut at word ends, sent over a socket,
 * and the PCM that returns is played without gaps. The connection starts at once, and text that
 * arrives before it opens waits in unsent. If the stream fails before any sound, the plugin speaks
 * the whole accepted text once the input has ended. onIdle comes when the input is finished, the
 * last answer is in and no chunk is playing. After idle or cancel the queue takes no more text.
 */
import { APP_MARKER } from '#src/agent/reply/translation-rules'
import type { VemoVoicePlugin } from '#src/platform/plugins/voice/vemo-voice'
import { decodePcm16 } from '../../speech/pcm-rules'
import { createEnglishCut, speechTextFor } from '../../speech/speech-text-rules'
import type { DialogueLanguage, SpeechQueue } from '../../types'
import { sharedAudioContext } from '../speech/audio-context'
import { openElevenLabsSocket } from '../speech/elevenlabs-socket'

export interface RealtimeSpeech {
  plugin: VemoVoicePlugin
  language: DialogueLanguage
  englishOnly?: boolean
  rate: number
  onAudible(): void
  onIdle(): void
  onError(error: Error): void
}

const SAMPLE_RATE = 24_000
/**
 * A short lead, so that a chunk is not scheduled for a moment that has passed already.
 */
const LEAD_SECONDS = 0.025
/**
 * Text without a word end, as in Chinese, would otherwise wait until the input ends; from 37
 * characters on it is sent whole.
 */
const LONGEST_UNSENT = 36
/** A number at the end may go on, and is sent with what follows: "3." and "5" would be two. So may a marker. */
const OPEN_END = /(?:\d[\d.,:]*|\[(?:\[[^\]]*\]?)?)$/
/** From the end of the last whole word on. */
const LAST_WORD = /(?:\s|[,.!?;:](?!\d))(?:[^\s,.!?;:]|[,.!?;:]\d)*$/
const FAILED = 'ElevenLabs 流式语音失败'

/** Plays chunks of PCM back to back. */
const createPcmPlayer = (context: AudioContext, onChunkEnded: () => void) => {
  const playing = new Set<AudioBufferSourceNode>()
  // The moment at which the last scheduled chunk ends, in the time of the audio context.
  let playClock = 0
  return {
    isPlaying: () => playing.size > 0,
    play(samples: Float32Array) {
      const buffer = context.createBuffer(1, samples.length, SAMPLE_RATE)
      buffer.getChannelData(0).set(samples)
      const source = context.createBufferSource()
      source.buffer = buffer
      source.connect(context.destination)
      source.onended = () => {
        playing.delete(source)
        onChunkEnded()
      }
      // Queues behind the last chunk, or starts anew after a gap. At time 10, a chunk of 2400
      // samples starts at 10.025 and ends at 10.125; the next, arriving at 10.05, starts at 10.125
      // and not at 10.075.
      const startAt = Math.max(context.currentTime + LEAD_SECONDS, playClock)
      playClock = startAt + buffer.duration
      source.start(startAt)
      playing.add(source)
    },
    stop() {
      for (const source of playing) source.stop()
      playing.clear()
    },
  }
}

/** Streams the text to ElevenLabs and plays what comes back. When that fails before any sound, the plugin speaks it. */
export const openRealtimeTts = (speech: RealtimeSpeech): SpeechQueue => {
  const { plugin, language, rate } = speech
  const englishCut = speech.englishOnly ? createEnglishCut() : null
  let socket: WebSocket | undefined
  let player: ReturnType<typeof createPcmPlayer> | undefined
  // The full text as it came, kept for the plugin in case the stream fails.
  let accepted = ''
  let unsent = ''
  let isOpen = false
  let inputFinished = false
  let finalReceived = false
  let anyAudio = false
  let failed = false
  /** Idle or cancelled. */
  let over = false

  const send = (message: object) => socket?.send(JSON.stringify(message))

  const closeSocket = () => {
    isOpen = false
    if (!socket) return
    // The handlers go first, so that closing on purpose is not taken for a lost connection by
    // onclose.
    socket.onopen = socket.onmessage = socket.onclose = null
    socket.close()
  }

  const checkIdle = () => {
    // Called when a chunk ends and when the final answer arrives, since either can be the last to
    // happen.
    if (over || !inputFinished || !finalReceived || player?.isPlaying()) return
    over = true
    closeSocket()
    speech.onIdle()
  }

  const receiveFinal = () => {
    finalReceived = true
    checkIdle()
  }

  const fallBack = async () => {
    // Once something has been heard, speaking the text from the start would repeat it, so nothing
    // more is spoken.
    const text = anyAudio ? '' : speechTextFor(accepted, language)
    if (text) await plugin.speakElevenLabs({ text, rate }).catch((error) => over || speech.onError(error))
    // Stands in for the final answer that the failed stream did not give, so onIdle still comes.
    receiveFinal()
  }

  const fail = (message: string) => {
    if (failed || over) return
    failed = true
    closeSocket()
    if (anyAudio) speech.onError(new Error(message || FAILED))
    // With the input still open, the fallback waits for accept to bring the last text. Failure and
    // end of input are both needed, and whichever comes second starts it, so it runs once.
    if (inputFinished) void fallBack()
  }

  const flush = () => {
    if (!isOpen) return
    const ready = inputFinished ? unsent : unsent.replace(OPEN_END, '')
    // Cuts after the last word end: "Hello wor" sends "Hello " and keeps "wor". For "It is 3." the
    // number is held back first, so "It is " goes out, and a following "5 m" makes "3.5 " the next
    // piece.
    const boundary = ready.search(LAST_WORD) + 1
    const sendsAll = inputFinished || (!boundary && ready.length > LONGEST_UNSENT)
    const piece = sendsAll ? ready : ready.slice(0, boundary)
    // The piece is always the beginning of unsent, so its length alone tells what is left.
    unsent = unsent.slice(piece.length)
    // A piece cut after punctuation gets a space, so that it does not run into the next one.
    if (piece) send({ text: /\s$/.test(piece) ? piece : `${piece} ` })
    if (inputFinished) send({ text: '' })
  }

  const accept = (text: string, isLast: boolean) => {
    accepted += text
    // Markers are removed from the joined text, so one that was split between two chunks is still
    // found.
    unsent = (unsent + text).replace(APP_MARKER, '')
    // Set before flush, which then sends the rest without looking for a word end.
    inputFinished = isLast
    flush()
    if (isLast && failed) void fallBack()
  }

  const receive = ({ data }: MessageEvent) => {
    try {
      const { audio, isFinal, is_final, error, detail } = JSON.parse(data)
      const samples = decodePcm16(audio || '')
      if (samples.length) {
        player?.play(samples)
        if (!anyAudio) speech.onAudible()
        anyAudio = true
      }
      if (error || detail) fail([error, detail].find((text) => typeof text === 'string') ?? '')
      else if (isFinal === true || is_final === true) inputFinished ? receiveFinal() : fail('')
    } catch {
      fail('')
    }
  }

  const connect = async () => {
    const context = sharedAudioContext()
    if (!context || typeof WebSocket === 'undefined') throw new Error('这台设备不支持流式音频播放')
    player = createPcmPlayer(context, checkIdle)
    const { token, voiceId, modelId } = await plugin.createElevenLabsTtsToken()
    // Cancelled while the token was being fetched: no socket existed for cancel to close, so none
    // may be opened now.
    if (over) return
    const query = {
      single_use_token: token,
      model_id: modelId || 'eleven_flash_v2_5',
      output_format: 'pcm_24000',
      auto_mode: 'true',
      inactivity_timeout: '45',
    }
    socket = openElevenLabsSocket(`/v1/text-to-speech/${encodeURIComponent(voiceId)}/stream-input`, query, language)
    socket.onopen = () => {
      isOpen = true
      // Keeps the speed between 0.7 and 1.2, so a rate of 2 is sent as 1.2. The fallback gets the
      // rate unchanged.
      const speed = Math.max(0.7, Math.min(1.2, rate))
      send({
        text: ' ',
        voice_settings: { stability: 0.45, similarity_boost: 0.82, style: 0.18, use_speaker_boost: true, speed },
      })
      // Sends what was gathered before the opening, after the voice settings.
      flush()
    }
    socket.onmessage = receive
    socket.onerror = () => fail('ElevenLabs 流式连接失败，已准备回退播放')
    // A close before all was sent and something was heard leaves words unspoken.
    socket.onclose = () => (inputFinished && anyAudio ? receiveFinal() : fail(''))
  }
  connect().catch((error) => fail(error.message))

  return {
    push(chunk) {
      if (over || inputFinished) return
      // When the cut has found its end, this chunk is the last: later chunks are ignored and
      // finish has nothing left to do.
      accept(englishCut ? englishCut.pass(chunk) : chunk, englishCut?.found() ?? false)
    },
    finish() {
      if (!over && !inputFinished) accept(englishCut?.rest() ?? '', true)
    },
    cancel() {
      if (over) return
      // Set before the player stops, as the ended sources call checkIdle, which would otherwise be
      // able to report idle after a cancel.
      over = true
      closeSocket()
      player?.stop()
      // The fallback may be speaking through the plugin, which the player cannot stop.
      plugin.stopSpeaking().catch(() => {})
    },
  }
}
