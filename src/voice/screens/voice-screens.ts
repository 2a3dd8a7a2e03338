import { agent } from '#src/ui/agent'
import type { FeatureScreens } from '#src/ui/feature-screens'
import { lateScreen } from '#src/ui/late-screen'
import { pages } from '#src/ui/pages'
import { phone } from '#src/ui/phone'
import { afterReady } from '#src/ui/ready'
import { onTalkChanged, userIsOnThePhone } from '#src/ui/talk-state'
import { createCallPages } from './call/call-pages'
import { createMusicPages } from './music/music-pages'
import { startVoiceNotes } from './notes/start-voice-notes'
import { dropDictation, startMicButton, stopDictation } from './recognition/mic-button'
import { prepareReadingAloud, readReplyAloud, stopReadingAloud } from './speech/read-aloud'
import { readReadingSettings, reloadVoiceSource, speechSettings, startRoleVoice } from './speech/speech-settings'
import { voiceMessageController, voiceMessageSource } from './speech/voice-messages'

const makeWayForCall = (): void => {
  if (!userIsOnThePhone()) return
  stopReadingAloud()
  stopDictation()
}

/** A page that died in a call, or while it listened, has left the phone's microphone and loudspeaker in use. */
const quietPhone = (): void => {
  const { hasPlugin, platform, plugins } = phone()
  if (!hasPlugin('VemoVoice')) return
  const { VemoVoice } = plugins
  const steps = [
    VemoVoice.cancelRecognition(),
    VemoVoice.stopElevenLabsStreamingRecognition(),
    VemoVoice.cancelVoiceNote(),
    VemoVoice.stopSpeaking(),
  ]
  if (platform === 'android') steps.push(VemoVoice.setCallAudioRoute({ speaker: true }))
  for (const step of steps) step.catch(() => {})
}

export const createVoiceScreens = () => {
  const calls = createCallPages()
  const music = createMusicPages()
  const voiceSettings = lateScreen(() => import('./settings/voice-settings').then((m) => m.createVoiceSettings()))
  return {
    pages: {
      ...calls.pages,
      ...music.pages,
      openVoiceSettings: async () => (await voiceSettings())(),
      reloadVoiceSource() {
        stopReadingAloud()
        return reloadVoiceSource()
      },
      voiceSources: () => ({ ttsSource: speechSettings.ttsSource, voiceMessageSource: voiceMessageSource() }),
      readReplyAloud,
      stopReadingAloud,
      stopDictation,
      dropDictation,
    },
    cells: { ...music.cells, 'home-tts': () => pages.openVoiceSettings() },
    start() {
      quietPhone()
      calls.start()
      music.start()
      onTalkChanged(makeWayForCall)
      readReadingSettings()
      agent().registerVoiceMessageController(voiceMessageController)
      startMicButton()
      startVoiceNotes()
      afterReady(startRoleVoice)
      afterReady(prepareReadingAloud)
    },
  } satisfies FeatureScreens
}
