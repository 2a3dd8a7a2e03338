import type { NativeCallState, VemoCallPlugin } from '../../../../src/platform/plugins/voice/vemo-call'
import type { VemoVoicePlugin } from '../../../../src/platform/plugins/voice/vemo-voice'
import type { Device } from '../device'
import type { NativePlugin } from '../plugin'
import type { System } from '../system'
import { APPLE_PUSH_TOKEN } from './apple-push'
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
  return {
    ...microphone,
    speaking: speaker.speaking,
    followSpeech: speaker.followSpeech,
    plugin: {
      ...services.plugin,
      ...microphone.plugin,
      speak: (spoken) => speaker.speak(spoken),
      stopSpeaking: speaker.stop,
      isVoiceSpeaking: () => ({ speaking: speaker.speaking() !== null, synthesizing: false }),
      setCallAudioRoute: () => {},
      scheduleTestIncomingCall: ({ scheduledAt, characterId }) => {
        system.clock.after(scheduledAt - system.clock.now(), () => {
          const call = { kind: 'call', firedAt: system.clock.now(), scheduledAt, characterId }
          system.emit('VemoVoice', 'testIncomingCall', call)
        })
      },
      debugLog: () => {},
    },
  }
}

export const createCall = (system: System): NativePlugin<VemoCallPlugin> => {
  let state: NativeCallState = { token: 'call-token', pushToken: APPLE_PUSH_TOKEN, environment: 'sandbox' }
  const change = (next: NativeCallState) => {
    state = { ...state, ...next }
    system.emit('VemoCall', 'callState', state)
  }
  return {
    getState: () => state,
    register: () => change({}),
    answer: () => change({ state: 'answered', answeredAt: system.clock.now(), audioActive: true }),
    connected: () => change({ state: 'connected', connectedAt: system.clock.now() }),
    end: () => change({ state: 'ended', audioActive: false }),
    recordStage: () => {},
  }
}
