import { transferOf } from '#src/role-phone/wallet/wallet-rules'
import { deepFreeze } from '#src/runtime/basics/frozen-rules'
import { clamp } from '#src/runtime/basics/value-rules'
import { type BranchPoint, type ChatMessage, type Conversation, ROOT_ANCHOR } from '../types'

/** The messages behind the anchor; nothing when the anchor is gone. */
export const tailAfter = (messages: readonly ChatMessage[], anchorKey: string): readonly ChatMessage[] | undefined => {
  if (anchorKey === ROOT_ANCHOR) return messages
  const anchor = messages.findIndex(({ id }) => id === anchorKey)
  return anchor < 0 ? undefined : messages.slice(anchor + 1)
}

export const liveVersion = (point: BranchPoint): number =>
  clamp(Math.round(point.activeIndex), 0, Math.max(0, point.versions.length - 1))

/** The messages in it are the stored ones, for there may be very many. */
export const copyOfVersions = (points: Record<string, BranchPoint> = {}): Record<string, BranchPoint> =>
  Object.fromEntries(
    Object.entries(points).map(([anchorKey, { versions, activeIndex, descendants }]) => [
      anchorKey,
      {
        versions: versions.map((version) => version.map(deepFreeze)),
        activeIndex,
        descendants: descendants.map((inside) => copyOfVersions(inside)),
      },
    ]),
  )

/** Branch points inside these messages leave with them. */
const collectNestedBranchPoints = (
  conversation: Conversation,
  messages: readonly ChatMessage[],
  anchorKey: string,
): Record<string, BranchPoint> => {
  const points = conversation.branchPoints ?? {}
  const nested: Record<string, BranchPoint> = {}
  for (const { id } of messages) {
    const point = points[id]
    if (!point || id === anchorKey) continue
    nested[id] = point
    delete points[id]
  }
  return nested
}

/** Keeps what is live behind the anchor, in its version. */
export const parkLiveVersion = (conversation: Conversation, anchorKey: string, tail: readonly ChatMessage[]): void => {
  const point = conversation.branchPoints?.[anchorKey]
  if (!point) return
  point.activeIndex = liveVersion(point)
  point.versions[point.activeIndex] = [...tail]
  point.descendants[point.activeIndex] = collectNestedBranchPoints(conversation, tail, anchorKey)
}

/**
 * The anchor of versions that follow these messages. Events and journal pages at the end belong to the versions: they
 * show no pager, and as anchors would hide that of the message before them.
 */
export const anchorOf = (
  { branchPoints: points = {} }: Conversation,
  before: readonly ChatMessage[],
): { anchorKey: string; asides: readonly ChatMessage[] } => {
  const isAside = ({ id, event, journal, role }: ChatMessage) => (event || (journal && role === 'user')) && !points[id]
  let at = before.length
  while (at > 0 && isAside(before[at - 1]!)) at -= 1
  return { anchorKey: before[at - 1]?.id ?? ROOT_ANCHOR, asides: before.slice(at) }
}

/** The versions behind these messages in which the user has said the same. */
export const versionsWith = (
  conversation: Conversation,
  before: readonly ChatMessage[],
  said?: ChatMessage,
): readonly ChatMessage[][] => {
  const point = conversation.branchPoints?.[anchorOf(conversation, before).anchorKey]
  const isSame = ({ id, content }: ChatMessage) => id === said?.id && content === said.content
  return point?.versions.filter((version) => version.some(isSame)) ?? []
}

/** Earlier versions of the app did not store all of them. */
const insideEach = ({ versions, descendants }: BranchPoint) => versions.map((_, at) => descendants[at] ?? {})

/** The anchor goes: the message before it takes over its versions, beside its own. */
export const passOnVersions = (conversation: Conversation, gone: string, before: readonly ChatMessage[]): void => {
  const { branchPoints: points = {} } = conversation
  const point = points[gone]
  if (!point?.versions.length) return
  delete points[gone]
  const { anchorKey, asides } = anchorOf(conversation, before)
  points[anchorKey] ??= { versions: [], activeIndex: 0, descendants: [] }
  const own = points[anchorKey]
  const live = liveVersion(own)
  own.descendants = insideEach(own)
  // What is live behind the one is live behind the other.
  own.descendants.splice(live, 1, ...insideEach(point))
  own.versions.splice(live, 1, ...point.versions.map((version) => [...asides, ...version]))
  own.activeIndex = live + liveVersion(point)
}

/** `replaced` stood behind the anchor until now; `live` is the new version. */
export const recordBranchVersion = (
  conversation: Conversation,
  anchorKey: string,
  replaced: readonly ChatMessage[],
  live: readonly ChatMessage[],
): void => {
  conversation.branchPoints ??= {}
  const points = conversation.branchPoints
  if (!points[anchorKey]?.versions.length) points[anchorKey] = { versions: [], activeIndex: 0, descendants: [] }
  const point = points[anchorKey]
  parkLiveVersion(conversation, anchorKey, replaced)
  point.activeIndex = point.versions.push([...live]) - 1
  point.descendants[point.activeIndex] = {}
}

/** Money that was taken or returned in a later version stays so in the restored one: it moves only once. */
export const keepSettledTransfers = (restored: readonly ChatMessage[], live: readonly ChatMessage[]): ChatMessage[] => {
  const settled = new Map(live.map((message) => [transferOf(message)?.id, message.transfer]))
  return restored.map((message) => {
    const now = message.transfer && settled.get(transferOf(message)?.id)
    return now && now.status !== 'pending' ? { ...message, transfer: now } : message
  })
}
