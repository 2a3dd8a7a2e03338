import { numberOf, recordOf, textOf } from '#src/runtime/basics/value-rules'
import { agent } from '#src/ui/agent'
import { addMarkup } from '#src/ui/late-screen'
import { showToast } from '#src/ui/overlays/toast'
import { pages } from '#src/ui/pages'
import { phone } from '#src/ui/phone'
import { readStoredJson, storeIfRoom } from '#src/ui/stored/local-store'
import { markConversationRead, readReadMarks } from '#src/ui/stored/read-marks'
import { gameInCall, onTalkChanged, talkChanged } from '#src/ui/talk-state'
import { CALL_FRESH_MS, CALL_STATE_KEY, isCallFresh } from '../../call/call-rules'
import { speechInput, speechOutput } from '../speech/page-speech'
import { speechSettings } from '../speech/speech-settings'
import { voiceLog } from '../voice-log'
import { createCallGameChat } from './call-game-chat'
import { createCallScreen } from './call-screen'
import { ringOnce } from './ring-tone'
import { createScreenLight } from './screen-light'
import markup from './talk.html?raw'
import { createWalkie } from './walkie'

/** The page's one talk, and the screens that show it. They draw what it says and decide nothing. */
export const createTalkScreens = async () => {
  const { clock } = phone()
  let isDrawDue = false
  const draw = () => {
    isDrawDue = false
    talkChanged(talk)
  }

  /** What was heard is no news at home; what the role had written before the call still is. */
  const markHeard = () => {
    const id = pages.openConversationId() ?? ''
    const said = talk.state.lines.filter(({ kind, text }) => kind === 'ai' && !text.startsWith('⚠ '))
    const unread = agent().getUnreadSummary(readReadMarks()).conversations[id] ?? 0
    if (unread <= said.length) markConversationRead(id)
  }

  const talk = await agent().createTalk({
    output: speechOutput(),
    input: speechInput(),
    ttsSource: () => speechSettings.ttsSource,
    game: gameInCall,
    openConversationId: pages.openConversationId,
    followConversation: pages.followConversation,
    showConversation: (id) => void pages.showArrivals([id]),
    heard: markHeard,
    runProactiveReply: pages.runProactiveReply,
    ring: ringOnce,
    saveCallState: (state) => storeIfRoom(CALL_STATE_KEY, JSON.stringify({ state, at: clock.now() })),
    toast: showToast,
    log: (line) => voiceLog(phone(), line),
    changed() {
      if (!isDrawDue) void Promise.resolve().then(draw)
      isDrawDue = true
    },
  })

  addMarkup(markup)
  const walkie = createWalkie(talk)
  const callScreen = createCallScreen(talk)
  const gameChat = createCallGameChat(talk)
  for (const screen of [walkie, callScreen, gameChat, createScreenLight()]) onTalkChanged(screen.draw)
  draw()

  return {
    talk,
    openWalkie: walkie.openWalkie,
    restoreCallFromPip: callScreen.restoreCallFromPip,
    openCallGameChat: gameChat.openCallGameChat,

    ringIfFresh(firedAt: number, characterId: string): void {
      const at = firedAt || clock.now()
      if (clock.now() - at <= CALL_FRESH_MS) talk.showIncomingCall('morning', at, characterId)
    },

    /** A call's notification was tapped: it still rings, or it has been missed. */
    followCallTap(tappedRoleId: string, tappedTime: number): void {
      const marker = recordOf(readStoredJson(CALL_STATE_KEY))
      const characterId = tappedRoleId || textOf(marker.characterId)
      const isFresh = isCallFresh(clock.now(), {
        ringingSince: marker.state === 'ringing' ? numberOf(marker.at) : 0,
        scheduledAt: tappedTime || numberOf(marker.scheduledAt),
        morningCall: agent().getSettings().morningCall,
      })
      voiceLog(phone(), `[call] 通知点击分流 fresh=${isFresh}`)
      if (isFresh) talk.showIncomingCall('morning', clock.now(), characterId)
      else talk.showMissedCall(characterId)
    },
  }
}
