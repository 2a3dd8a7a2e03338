/** What speech services listen to. */
export const SPEECH_RATE = 16_000

const meanOf = (samples: Float32Array, from: number, to: number): number => {
  let sum = 0
  for (let at = from; at < to; at++) sum += samples[at]!
  return to > from ? sum / (to - from) : (samples[from] ?? 0)
}

const blockMeans = (samples: Float32Array, step: number, length: number): Float32Array =>
  new Float32Array(length).map((_, at) =>
    meanOf(samples, Math.floor(at * step), Math.min(samples.length, Math.floor((at + 1) * step))),
  )

/** For the blocks of a stream: the length is rounded, so that they do not drift, and slow rates are interpolated. */
export const resampleTo16k = (samples: Float32Array, rate: number): Float32Array => {
  if (rate === SPEECH_RATE) return samples.slice()
  const step = rate / SPEECH_RATE
  const length = Math.max(1, Math.round(samples.length / step))
  if (step > 1) return blockMeans(samples, step, length)
  return new Float32Array(length).map((_, at) => {
    const left = Math.floor(at * step)
    const from = samples[left] ?? 0
    return from + ((samples[left + 1] ?? from) - from) * (at * step - left)
  })
}

/** For a whole recording: plain means of blocks. */
export const downsampleTo16k = (samples: Float32Array, rate: number): Float32Array => {
  if (!samples.length || rate === SPEECH_RATE) return samples.slice()
  const step = rate / SPEECH_RATE
  return blockMeans(samples, step, Math.max(1, Math.floor(samples.length / step)))
}

const writePcm16 = (view: DataView, offset: number, samples: Float32Array): Uint8Array => {
  samples.forEach((sample, at) => {
    const level = Math.max(-1, Math.min(1, sample))
    view.setInt16(offset + at * 2, level * (level < 0 ? 32_768 : 32_767), true)
  })
  return new Uint8Array(view.buffer)
}

export const bytesToBase64 = (bytes: Uint8Array): string => {
  let text = ''
  for (let at = 0; at < bytes.length; at += 8192) text += String.fromCharCode(...bytes.subarray(at, at + 8192))
  return btoa(text)
}

/** Signed 16 bits, little-endian. */
export const pcm16Base64 = (samples: Float32Array): string =>
  bytesToBase64(writePcm16(new DataView(new ArrayBuffer(samples.length * 2)), 0, samples))

export const decodePcm16 = (base64: string): Float32Array<ArrayBuffer> => {
  const bytes = atob(base64)
  return new Float32Array(bytes.length >> 1).map(
    (_, at) => (((bytes.charCodeAt(at * 2 + 1) << 24) >> 16) | bytes.charCodeAt(at * 2)) / 32_768,
  )
}

/** One channel of 16 bits. */
export const encodeWav = (samples: Float32Array, rate = SPEECH_RATE): Uint8Array => {
  const size = samples.length * 2
  const view = new DataView(new ArrayBuffer(44 + size))
  const writeText = (offset: number, text: string) => {
    for (let at = 0; at < text.length; at++) view.setUint8(offset + at, text.charCodeAt(at))
  }
  writeText(0, 'RIFF')
  view.setUint32(4, 36 + size, true)
  writeText(8, 'WAVEfmt ')
  view.setUint32(16, 16, true)
  view.setUint16(20, 1, true)
  view.setUint16(22, 1, true)
  view.setUint32(24, rate, true)
  view.setUint32(28, rate * 2, true)
  view.setUint16(32, 2, true)
  view.setUint16(34, 16, true)
  writeText(36, 'data')
  view.setUint32(40, size, true)
  return writePcm16(view, 44, samples)
}
