import type { NativeCallState } from '#src/platform/plugins/voice/vemo-call'
import { mayReachUser } from '#src/presence/unprompted/proactive-rules'
import { createQueue } from '#src/runtime/queue'
import type { Runtime } from '#src/runtime/runtime'
import { isUnderWay } from './call-rules'
import type { Talk } from './talk'

const MOST_CALL_STATES = 100
const FINAL_STATES = ['ended', 'declined', 'missed', 'failed']

/** Joins the calls on the iPhone's own call screen to the page's. The talk is loaded when the first one comes. */
export const bindNativeCalls = async (rt: Runtime, loadTalk: () => Promise<Talk>): Promise<void> => {
  const { VemoCall } = rt.phone.plugins
  const inOrder = createQueue()
  let talk: Talk | undefined
  let answeredNativeCallId = ''

  const stored = () => rt.records.settings().offlinePush ?? {}
  const recordStage = (stage: string) => void VemoCall.recordStage({ stage }).catch(() => {})

  const reportNativeCallAction = ({ id = '', state, answeredAt, connectedAt }: NativeCallState): void => {
    const body = { id: id.toLowerCase(), action: state, answered: Boolean(answeredAt), connected: Boolean(connectedAt) }
    rt.offlinePush.request('/call', body).catch(() => {})
  }

  /** A call is not lost over a save that fails: the saver tries again. */
  const save = () => rt.records.persistSettings().catch(() => recordStage('web-event-failed'))

  const keepTokens = async ({ token, pushToken, environment }: NativeCallState): Promise<void> => {
    const settings = rt.records.settings()
    const isNew = (given?: string, known?: string) => given && given !== known
    const isNewForCalls = isNew(token, stored().voipToken) || isNew(environment, stored().environment)
    if (!isNewForCalls && !isNew(pushToken, settings.pushToken)) return
    if (pushToken) settings.pushToken = pushToken
    settings.offlinePush = { ...stored(), ...(token && { voipToken: token }), ...(environment && { environment }) }
    await save()
    if (rt.offlinePush.configured()) rt.pushRelay.syncProactivePushState().catch(() => {})
  }

  /** The backend may never hear of the answer; the call's line in the chat then takes it from here. */
  const keepAnswerTime = (id: string, answeredAt: number): void => {
    const all = Object.entries({ ...stored().callStates, [id.toLowerCase()]: { answeredAt } })
    rt.records.settings().offlinePush = { ...stored(), callStates: Object.fromEntries(all.slice(-MOST_CALL_STATES)) }
    void save()
  }

  const mayCall = (roleId: string): boolean =>
    mayReachUser(rt.roles.findRole(roleId)) && rt.offlinePush.configured() && stored().calls === true

  const handleNativeCallState = async (told: NativeCallState): Promise<void> => {
    await keepTokens(told)
    const { id, characterId, state = '', at, answeredAt, audioActive } = told
    if (!id || !characterId) return
    if (state === 'connected') return reportNativeCallAction(told)
    if (FINAL_STATES.includes(state)) {
      if (talk?.state.activeCall?.nativeCallId !== id) return
      talk.endSystemCall()
      return reportNativeCallAction(told)
    }
    if (state !== 'incoming' && state !== 'answered') return
    if (!mayCall(characterId)) return VemoCall.end()

    talk ??= await loadTalk()
    const { activeCall } = talk.state
    if (isUnderWay(activeCall) && activeCall?.nativeCallId !== id) return VemoCall.end()
    if (state === 'incoming') {
      recordStage('web-incoming')
      return talk.showIncomingCall('proactive', at, characterId, id)
    }
    if (answeredAt) keepAnswerTime(id, answeredAt)
    if (!audioActive || answeredNativeCallId === id) return
    answeredNativeCallId = id
    recordStage('web-answer')
    talk.showIncomingCall('proactive', at, characterId, id)
    talk.answerCall(true)
    reportNativeCallAction(told)
  }

  const handle = (told: NativeCallState) =>
    inOrder('', () => handleNativeCallState(told)).catch(() => recordStage('web-event-failed'))

  await VemoCall.addListener('callState', handle)
  const found = await VemoCall.getState()
  await handle(found)
  // The page that talked there has died, and nobody else answers.
  if (found.state === 'connected') await VemoCall.end().catch(() => {})
  await VemoCall.register()
}
