import { expect, test } from 'vitest'
import { interruptSound, pauseSound, playAlone, stopSound } from './one-sound'

const sound = () => {
  const element = {
    paused: true,
    async play() {
      element.paused = false
      playAlone({ currentTarget: element } as unknown as Event)
    },
    pause: () => Object.assign(element, { paused: true }),
  }
  return element
}

test('a song goes on after the last voice, unless the person, its page or a call has stopped it', async () => {
  const [song, clip] = [sound(), sound()]
  await song.play()
  const [endReading, endRecording] = [interruptSound(), interruptSound()]
  endReading()
  endReading()
  expect(song.paused).toBe(true)
  endRecording()
  expect(song.paused).toBe(false)

  const endSpeech = interruptSound()
  pauseSound()
  endSpeech()
  expect(song.paused).toBe(true)

  await song.play()
  const endReply = interruptSound()
  stopSound(song as unknown as HTMLMediaElement)
  endReply()
  expect(song.paused).toBe(true)

  await song.play()
  const endNote = interruptSound()
  await clip.play()
  clip.pause()
  endNote()
  expect([song.paused, clip.paused]).toEqual([true, true])
})
