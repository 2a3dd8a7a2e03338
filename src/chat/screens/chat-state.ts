import { selectElement } from '#src/ui/elements'
import { homeIsShown } from '#src/ui/home-shown'

/** A view of the page with what it shows. */
export interface ChatPlace {
  view: number
  /** Null until a new chat has got its conversation. */
  conversationId: string | null
}

export const createMilestone = () => {
  let reach = () => {}
  const reached = new Promise<void>((resolve) => {
    reach = resolve
  })
  return { reached, reach }
}

type Milestone = ReturnType<typeof createMilestone>

export interface RunningReply extends ChatPlace {
  roleId: string
  /** Where it is drawn until it is stored. Replies that other screens ask for have none. */
  bubble: HTMLElement | null
  beganAt: number
  /** It answers only words, and nothing has come of it yet: then it may give way to one that hears what is said meanwhile. */
  givesWay: boolean
  /** Since when the user waits for a word. Unset while an earlier reply is being written. */
  awaitedSince?: number
  /** Its thoughts are shown as they come. */
  thinksAloud?: boolean
  /** What it answers is stored, and it has its conversation. */
  stored: Milestone
  ended: Milestone
  /** Ends it. What was read of it stays. */
  stopping: AbortController
}

const SAME_BREATH_MS = 15_000
const LOST_MS = 90_000

const waitedFor = ({ awaitedSince = Date.now() }: RunningReply): number => Date.now() - awaitedSince

/** Of one that has been silent for long nothing may come any more. */
export const mayBeLost = (reply: RunningReply): boolean => !reply.thinksAloud && waitedFor(reply) > LOST_MS

/** A slow model that is asked whether it is there would begin anew each time, and never answer. */
export const mayBeginAnew = (reply: RunningReply): boolean =>
  reply.givesWay && (waitedFor(reply) < SAME_BREATH_MS || mayBeLost(reply))

/** What the chat page shows and does: the one place where its modules keep it. */
export const chatState = {
  /** Null while a new chat is still empty. */
  openConversationId: null as string | null,
  /** The replies that are being written, oldest first. In each chat all but the first wait for their turn. */
  replies: new Set<RunningReply>(),
  /** Chats that were deleted since the start. */
  deleted: new Set<string>(),
  /** Raised whenever something else takes the page: an opening, a new chat, a deletion, another role. */
  view: 0,
}

export const chatPlace = (): ChatPlace => ({ view: chatState.view, conversationId: chatState.openConversationId })

/** Whether the page shows that chat, still or again. Otherwise what ends there leaves the page alone. */
export const isShown = ({ view, conversationId }: ChatPlace): boolean =>
  view === chatState.view || (conversationId !== null && conversationId === chatState.openConversationId)

export const replyIn = (conversationId: string): RunningReply | undefined =>
  [...chatState.replies].find((reply) => reply.conversationId === conversationId)

export const shownReplies = (): RunningReply[] => [...chatState.replies].filter(isShown)

/** The one that is being written in the chat on the page. */
export const shownReply = (): RunningReply | undefined => shownReplies()[0]

/** What was read of it stays. Another screen that has asked for the reply shows these words. */
export const stopReply = (reply?: RunningReply): void => reply?.stopping.abort(new DOMException('已停止', 'AbortError'))

/** While one is written in a chat, only what is typed there may ask for another. */
export const replyInFlight = (): boolean => shownReply() !== undefined

/** Words begun for one role must not be sent to another that has taken the page meanwhile. */
export const chatIsBusy = (): boolean =>
  replyInFlight() || (!homeIsShown() && selectElement<HTMLTextAreaElement>('#input')!.value.trim() !== '')
