import { writeClass } from '#src/ui/elements'
import { homeIsShown } from '#src/ui/home-shown'
import { callLocalApi } from '#src/ui/local-api'
import { readStoredJson, storeIfRoom } from '#src/ui/stored/local-store'
import { isAndroid } from '#src/ui/web-view/platform'
import { chatState } from './chat-state'
import { openConversation } from './conversation'

const KEY = 'vemo_last_session'
const FRESH_MS = 21_600_000

interface LastChat {
  conv: string
  /** The chat was on the screen, not the home. */
  inChat: boolean
  at: number
}

const saveLastChatState = (): void => {
  // Behind the boot screen no chat is open yet; leaving from there must not forget the last one.
  if (!window.__vemoBootDone) return
  const last: LastChat = { conv: chatState.openConversationId ?? '', inChat: !homeIsShown(), at: Date.now() }
  storeIfRoom(KEY, JSON.stringify(last))
}

/** Null when there is none, or when it was too long ago. */
const readLastChatState = (): LastChat | null => {
  const last = readStoredJson(KEY) as LastChat | undefined
  return last && Date.now() - (last.at || 0) <= FRESH_MS ? last : null
}

/** Whoever comes back soon goes on where they were. On Android the app always begins at home. */
export const restoreLastChat = async (): Promise<void> => {
  const last = isAndroid() ? null : readLastChatState()
  if (!last?.inChat || !last.conv) return
  const conversations = await callLocalApi('/conversations')
  // A notification that started the app has opened its own chat.
  if (chatState.openConversationId || !conversations.some(({ id }) => id === last.conv)) return
  // The boot screen still covers the page, so the chat need not slide in.
  writeClass(document.body, 'vemo-home', false)
  await openConversation(last.conv)
}

export const startLastChat = (): void => {
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) saveLastChatState()
  })
  window.addEventListener('pagehide', saveLastChatState)
}
