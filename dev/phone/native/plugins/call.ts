import { BACKEND_ADDRESS } from '#dev/services/ios/backend'
import type { NativeCallState, VemoCallPlugin } from '#src/platform/plugins/voice/vemo-call'
import { type NativePlugin, refuse } from '../plugin'
import type { System } from '../system'
import { APPLE_PUSH_TOKEN } from './notices/apple-push'

/** The iPhone's own call screen. */
export interface SystemCall {
  plugin: NativePlugin<VemoCallPlugin>
  /** A call's push has come. While another call goes on, it is missed. */
  ring(call: { id: string; characterId: string }): void
  answer(): void
  /** The red button: it declines a call that still rings. */
  hangUp(): void
}

const RINGS_MS = 45_000
/** The phone hands over microphone and loudspeaker a moment after the answer. */
const AUDIO_MS = 300

export const createCall = (system: System): SystemCall => {
  const registration = { token: 'call-token', pushToken: APPLE_PUSH_TOKEN, environment: 'sandbox' } as const
  let call: NativeCallState = {}
  let cancelTimer = () => {}

  const isIn = (...states: NativeCallState['state'][]) => states.includes(call.state)
  const isUnderWay = () => isIn('incoming', 'answered', 'connected')
  const getState = () => ({ ...registration, ...call })

  const change = (next: NativeCallState, then?: [ms: number, task: () => void]): void => {
    cancelTimer()
    if (then) cancelTimer = system.clock.after(...then)
    call = { ...call, ...next }
    system.emit('VemoCall', 'callState', getState())
    system.emit('Hand', 'systemCall', call)
  }

  /** The backend hears of the end also when no page runs. */
  const tellBackend = ({ id, state }: NativeCallState): void => {
    const body = JSON.stringify({ token: APPLE_PUSH_TOKEN, id: id?.toLowerCase(), state })
    system.http(`${BACKEND_ADDRESS}/practice/call-over`, { method: 'POST', body }).catch(() => {})
  }

  const finish = (state: NativeCallState['state']): void => {
    if (!isUnderWay()) return
    change({ state, audioActive: false })
    tellBackend(call)
  }

  const hangUp = () => finish(isIn('incoming') ? 'declined' : 'ended')

  const answer = (): void => {
    if (!isIn('incoming')) refuse('没有正在响铃的来电')
    change({ state: 'answered', answeredAt: system.clock.now() }, [AUDIO_MS, () => change({ audioActive: true })])
  }

  return {
    answer,
    hangUp,
    ring({ id, characterId }) {
      if (isUnderWay()) return tellBackend({ id, state: 'missed' })
      // The phone spells ids in capitals.
      call = { id: id.toUpperCase(), characterId, at: system.clock.now(), audioActive: false }
      change({ state: 'incoming' }, [RINGS_MS, () => finish('missed')])
    },
    plugin: {
      getState,
      register: () => system.emit('VemoCall', 'callState', getState()),
      answer,
      connected() {
        if (isIn('answered')) change({ state: 'connected', connectedAt: system.clock.now() })
      },
      end: hangUp,
      recordStage: () => {},
    },
  }
}
