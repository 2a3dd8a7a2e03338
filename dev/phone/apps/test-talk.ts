import { createTalk } from '#src/voice/call/talk'
import type { GameInCall } from '#src/voice/call/talk-rules'
import { createSpeechInput } from '#src/voice/screens/recognition/speech-input'
import { createSpeechOutput } from '#src/voice/screens/speaker/speech-output'
import type { SpeechSource } from '#src/voice/types'
import { type RolesOptions, startWithRoles } from './test-roles'

export interface TalkOptions extends RolesOptions {
  source?: SpeechSource
}

/** The app with 林 and 苏, able to talk: all of it is the real one but the page. */
export const startTalk = async ({ source = 'system', ...options }: TalkOptions = {}) => {
  const app = await startWithRoles({ platform: 'android', ...options })
  const { rt, phone } = app
  const { voice } = phone.native.surroundings
  if (source === 'elevenlabs') {
    await phone.finish(phone.plugins.VemoVoice.saveElevenLabsConfig({ apiKey: 'key', voiceId: 'calm', modelId: '' }))
  }
  const page = {
    conversationId: null as string | null,
    game: undefined as GameInCall | undefined,
    /** The conversations that it was told to show anew. */
    shown: [] as string[],
    log: [] as string[],
    toasts: [] as string[],
    heard: 0,
    rings: 0,
  }
  phone.events.on('morvik-profile-changed', () => {
    page.conversationId = null
  })
  const talk = createTalk(rt, {
    output: createSpeechOutput(phone, {
      settings: { ttsEnabled: false, ttsSource: 'system', ttsRate: 1, ttsVoiceName: '' },
      dialogueLanguage: () => 'auto',
      roleVoice: () => rt.roles.requireRole().character.voice,
      pushVoiceIds: async () => {},
    }),
    input: createSpeechInput(phone, () => 'auto'),
    ttsSource: () => source,
    game: () => page.game,
    openConversationId: () => page.conversationId,
    followConversation: (id) => Object.assign(page, { conversationId: id }),
    showConversation: (id) => page.shown.push(id),
    heard: () => page.heard++,
    runProactiveReply: (instruction, eventLabel) => rt.proactive.proactiveReply({ instruction, eventLabel }),
    ring: () => page.rings++,
    saveCallState() {},
    toast: (text) => page.toasts.push(text),
    log: (line) => page.log.push(line),
    changed() {},
  })

  const until = async (what: string, isSo: () => unknown): Promise<void> => {
    for (let step = 0; !isSo(); step++) {
      if (step > 2000) throw new Error(`Never came: ${what}. The status is "${talk.state.status}".`)
      await phone.advance(20)
    }
  }
  const isListening = () => voice.microphone() !== 'off' && !voice.speaking() && talk.isQuiet()
  const listening = () => until('listening', isListening)

  return {
    ...app,
    talk,
    page,
    voice,
    until,
    listening,
    /** Every sentence that the phone was given to speak. */
    spoken: () =>
      phone.native.calls
        .filter(({ method }) => method === 'speak')
        .map(({ options }) => (options as { text: string }).text),
    async dial() {
      talk.startCall('outgoing')
      await listening()
    },
    /** The user says that, and the model is asked. */
    async say(text: string) {
      const before = app.model.asked.length
      voice.say(text)
      await until('the question', () => app.model.asked.length > before)
    },
  }
}

export type TalkingApp = Awaited<ReturnType<typeof startTalk>>
