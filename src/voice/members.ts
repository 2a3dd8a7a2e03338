import type { Runtime } from '../runtime/runtime'
import { createCallMembers } from './call/members'
import { pickListenEngine } from './speech/listen-engine-rules'

export const createVoiceMembers = (rt: Runtime) => ({
  ...createCallMembers(rt),
  /** Somebody can listen to the user's voice notes. */
  voiceEarReady(): boolean {
    const { voiceEar, provider } = rt.records.settings()
    return pickListenEngine(voiceEar, provider) !== null
  },
})
