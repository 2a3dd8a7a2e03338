import type { Runtime } from '#src/runtime/runtime'
import { createCallMembers } from './call/members'
import { createMusicMembers } from './music/members'
import { listenAgain } from './notes/listen-again'
import type { HeardVoice, VoiceClip } from './notes/listen-rules'
import { pickListenEngine } from './speech/listen-engine-rules'

const listenEngine = (rt: Runtime) => {
  const { voiceEar, provider } = rt.records.settings()
  return pickListenEngine(voiceEar, provider)
}

const listenVoice = async (rt: Runtime, clip: VoiceClip): Promise<HeardVoice> => {
  const engine = listenEngine(rt)
  const withMinor = rt.roles.isWithMinor(rt.roles.activeRoleId())
  return (await import('./notes/listen-voice')).listenVoice(rt.phone, engine, clip, withMinor)
}

export const createVoiceMembers = (rt: Runtime) => ({
  ...createCallMembers(rt),
  ...createMusicMembers(rt),
  /** Somebody can listen to the user's voice notes. */
  voiceEarReady: (): boolean => listenEngine(rt) !== null,
  listenVoice: (clip: VoiceClip) => listenVoice(rt, clip),
  /** To the notes that nobody could hear, before the role is asked for its answer again. Fails only when it is stopped. */
  listenAgain: (conversationId: string, signal?: AbortSignal) =>
    listenAgain(rt, conversationId, (clip) => listenVoice(rt, clip), signal),
})
