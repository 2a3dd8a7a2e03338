import type { Routes } from '#src/runtime/local-router'
import type { Runtime } from '#src/runtime/runtime'

export const createVoiceRoutes = (rt: Runtime): Routes => ({
  'POST /tts': async ({ body }) => {
    ;(await import('./speak-tool')).speakAloud(rt, body.text)
    return { ok: true }
  },
})
