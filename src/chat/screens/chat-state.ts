import { selectElement } from '#src/ui/elements'
import { homeIsShown } from '#src/ui/home-shown'

export interface RunningReply {
  /** The view in which it began. */
  view: number
  /** Null until a new chat has got its conversation. */
  conversationId: string | null
  /** Where it is drawn until it is stored. Replies that other screens ask for have none. */
  bubble: HTMLElement | null
}

/** What the chat page shows and does: the one place where its modules keep it. */
export const chatState = {
  /** Null while a new chat is still empty. */
  openConversationId: null as string | null,
  /** While one is written, nothing may start another. */
  reply: null as RunningReply | null,
  /** Raised whenever something else takes the page: an opening, a new chat, a deletion, another role. */
  view: 0,
}

export const replyInFlight = (): boolean => chatState.reply !== null

/** Words begun for one role must not be sent to another that has taken the page meanwhile. */
export const chatIsBusy = (): boolean =>
  replyInFlight() || (!homeIsShown() && selectElement<HTMLTextAreaElement>('#input')!.value.trim() !== '')

/** Whether the page shows the chat of that reply, still or again. Otherwise its end leaves the page alone. */
export const isReplyShown = ({ view, conversationId }: RunningReply): boolean =>
  view === chatState.view || (conversationId !== null && conversationId === chatState.openConversationId)
