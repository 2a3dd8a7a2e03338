import { liveVersion } from '#src/agent/turn/version-rules'
import { type BranchPoint, type ChatMessage, ROOT_ANCHOR } from '#src/agent/types'
import type { WalletTransfer } from '../types'
import { transferOf } from './wallet-rules'

/** One transfer may have a card in several versions of a chat. Its money is there only once. */

type BranchPoints = Record<string, BranchPoint>

/** These messages and those of every version that the user can still page to. */
const reachable = (shown: readonly ChatMessage[], points: BranchPoints): readonly ChatMessage[] => {
  if (!Object.keys(points).length) return shown
  const anchors = new Set([ROOT_ANCHOR, ...shown.map(({ id }) => id)])
  const parked = Object.entries(points)
    .filter(([anchorKey]) => anchors.has(anchorKey))
    .flatMap(([, point]) =>
      // The place of the live version holds an old copy, which is overwritten before anybody sees it.
      point.versions.flatMap((version, at) =>
        at === liveVersion(point) ? [] : reachable(version, point.descendants[at] ?? {}),
      ),
    )
  return [...shown, ...parked]
}

/** The transfers of a chat by their ids. Where the cards of one disagree, a settled one holds. */
export const transfersIn = (live: readonly ChatMessage[], points: BranchPoints = {}): Map<string, WalletTransfer> => {
  const transfers = new Map<string, WalletTransfer>()
  for (const message of reachable(live, points)) {
    const transfer = transferOf(message)
    if (!transfer) continue
    if (!transfers.has(transfer.id) || transfer.status !== 'pending') transfers.set(transfer.id, transfer)
  }
  return transfers
}

/** Puts the settled transfer on its cards in all kept versions, in place, so that none can pay out again. */
export const settleCopies = (points: BranchPoints | undefined, transfer: WalletTransfer): void => {
  for (const point of Object.values(points ?? {})) {
    point.versions = point.versions.map((version) =>
      version.map((message) => (transferOf(message)?.id === transfer.id ? { ...message, transfer } : message)),
    )
    for (const nested of point.descendants) settleCopies(nested, transfer)
  }
}
