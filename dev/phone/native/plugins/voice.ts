/*
 * Joins speaker, speech services and microphone into one voice plugin, plus the controls by which
 * a hand plays the user. The services get the speaker to talk through, and the microphone gets
 * their key check.
 */
import type { VemoVoicePlugin } from '#src/platform/plugins/voice/vemo-voice'
import type { Device } from '../device'
import type { NativePlugin } from '../plugin'
import type { System } from '../system'
import { createMicrophone, type Microphone } from './voice/microphone'
import { createSpeaker, type Speaker } from './voice/speaker'
import { createSpeechServices } from './voice/speech-services'

export interface Voice extends Omit<Microphone, 'plugin'>, Pick<Speaker, 'speaking' | 'followSpeech'> {
  plugin: NativePlugin<VemoVoicePlugin>
}

export const createVoice = (device: Device, system: System): Voice => {
  const speaker = createSpeaker(system)
  const services = createSpeechServices(device, speaker)
  const microphone = createMicrophone(system, services.need)
  // The order matters: the spread brings the microphone's own `plugin`, which the joined one
  // further down must replace.
  return {
    ...microphone,
    speaking: speaker.speaking,
    followSpeech: speaker.followSpeech,
    plugin: {
      ...services.plugin,
      ...microphone.plugin,
      // Passes on just the first argument, so that a second one can't be taken for the speaker's
      // `isPreview`.
      speak: (spoken) => speaker.speak(spoken),
      stopSpeaking: speaker.stop,
      isVoiceSpeaking: () => ({ speaking: speaker.speaking() !== null, synthesizing: false }),
      setCallAudioRoute: () => {},
      scheduleTestIncomingCall: ({ scheduledAt, characterId }) => {
        // The clock wants a delay, not a moment: scheduled for 5000 at time 2000, the call rings
        // after 3000 ms.
        system.clock.after(scheduledAt - system.clock.now(), () => {
          const call = { kind: 'call', firedAt: system.clock.now(), scheduledAt, characterId }
          system.emit('VemoVoice', 'testIncomingCall', call)
        })
      },
      debugLog: () => {},
    },
  }
}
