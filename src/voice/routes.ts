import type { Routes } from '#src/runtime/local-router'
import type { Runtime } from '#src/runtime/runtime'
import { speakAloud } from './speak-tool'

export const createVoiceRoutes = (rt: Runtime): Routes => ({
  'POST /tts': ({ body }) => {
    speakAloud(rt, body.text)
    return { ok: true }
  },
})
