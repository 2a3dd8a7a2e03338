import { onTestFinished, vi } from 'vitest'
import { WebSocket } from 'ws'
import { type SpeechService, startSpeechService } from '#dev/services/speech'

/** For one test the app's sockets lead to a practice service. */
export const reachSpeechService = async (): Promise<SpeechService> => {
  const service = await startSpeechService()
  vi.stubGlobal(
    'WebSocket',
    class extends WebSocket {
      constructor(url: string) {
        super(url.replace('wss://api.elevenlabs.io', `ws://127.0.0.1:${service.port}`))
        // Node throws what nobody listens for; a browser does not.
        this.on('error', () => {})
      }
    },
  )
  onTestFinished(() => {
    vi.unstubAllGlobals()
    return service.close()
  })
  return service
}
