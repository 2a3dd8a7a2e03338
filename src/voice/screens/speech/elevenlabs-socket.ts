/*
 * Opens the ElevenLabs WebSocket for a path and query, naming the language unless it is 'auto'.
 */
import type { DialogueLanguage } from '../../types'

export const openElevenLabsSocket = (
  path: string,
  query: Record<string, string>,
  language: DialogueLanguage,
): WebSocket => {
  const parameters = new URLSearchParams(query)
  if (language !== 'auto') parameters.set('language_code', language)
  return new WebSocket(`wss://api.elevenlabs.io${path}?${parameters}`)
}
