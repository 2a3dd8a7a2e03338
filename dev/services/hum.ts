export const SECONDS_PER_CHARACTER = 0.2

const NOTES = [196, 220, 247, 294, 330]

/** What stands for a voice: a soft note for each character, and a rest for blanks and punctuation. */
export const hum = (text: string, sampleRate: number, rate = 1): Float32Array => {
  const noteLength = Math.round((sampleRate * SECONDS_PER_CHARACTER) / (rate || 1))
  const samples = new Float32Array(noteLength * text.length)
  for (let at = 0; at < text.length; at++) {
    if (/[\s\p{P}]/u.test(text[at]!)) continue
    const step = (2 * Math.PI * NOTES[text.charCodeAt(at) % NOTES.length]!) / sampleRate
    for (let n = 0; n < noteLength; n++) {
      samples[at * noteLength + n] = 0.25 * Math.sin((Math.PI * n) / noteLength) * Math.sin(step * n)
    }
  }
  return samples
}
