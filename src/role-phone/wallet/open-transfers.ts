import { saveOrUndo } from '#src/runtime/basics/save-or-undo'
import type { Runtime } from '#src/runtime/runtime'
import type { TransferNote, WalletTransfer } from '../types'
import type { Balances } from './balances'
import { settleCopies, transfersIn } from './transfer-copy-rules'
import { balanceOf, transferOf } from './wallet-rules'

/**
 * Money on its way stands in two records: balances in the settings, cards in the data. The power may go when only one
 * of them is stored. So the settings keep a note of each transfer: it is stored before the card is, and goes with the
 * payment, once a card that tells the end is stored. A start pays what is still noted and no longer waits.
 */
export const createOpenTransfers = (rt: Runtime, { addToRole, addToUser }: Balances) => {
  const notes = () => rt.records.settings().openTransfers

  const noteDown = ({ id, direction, characterId, amount }: TransferNote & { id: string }) => {
    notes()[id] = { direction, characterId, amount }
  }

  /** The money that waited arrives where it was bound for, or is with its sender again; only once. */
  const pay = (id: string, status: WalletTransfer['status'], sign = 1) => {
    const note = notes()[id]
    if (!note) return
    delete notes()[id]
    const amount = sign * balanceOf(note.amount)
    if ((note.direction === 'toCharacter') === (status === 'received')) addToRole(note.characterId, amount)
    else addToUser(amount)
  }

  const takeBack = (id: string) => pay(id, 'returned')

  const allCards = () => {
    const { messages, conversations } = rt.records.db()
    const inVersions = conversations.flatMap(({ id, branchPoints }) =>
      branchPoints ? [...transfersIn(rt.conversations.conversationMessages(id), branchPoints)] : [],
    )
    return new Map([...transfersIn(messages), ...inVersions])
  }

  /** Also on those in other versions of a chat, so that none can pay out again. */
  const putOnCards = (transfer: WalletTransfer) => {
    rt.messages.update(
      (message) => transferOf(message)?.id === transfer.id,
      () => ({ transfer }),
    )
    for (const { branchPoints } of rt.records.db().conversations) settleCopies(branchPoints, transfer)
  }

  return {
    /** Each pending card has its note. */
    awaits: (roleId: string): boolean =>
      Object.values(notes()).some(
        ({ direction, characterId }) => direction === 'toCharacter' && characterId === roleId,
      ),
    noteDown,
    pay,
    takeBack,
    putOnCards,

    async debit(transfer: TransferNote & { id: string }) {
      if (transfer.direction === 'toUser') addToRole(transfer.characterId, -transfer.amount)
      else addToUser(-transfer.amount)
      noteDown(transfer)
      await saveOrUndo(rt.records.persistSettings(), () => takeBack(transfer.id))
    },

    takeBackAllOf(roleId: string) {
      for (const [id, { characterId }] of Object.entries(notes())) if (characterId === roleId) takeBack(id)
    },

    async reconcile() {
      const cards = allCards()
      const known = Object.keys(notes())
      for (const id of known) {
        const { status } = cards.get(id) ?? { status: 'returned' }
        const { status: noted = 'pending' } = notes()[id] as Partial<WalletTransfer>
        // Earlier versions of the app paid first and noted that. Where the card was not stored then, it waits again.
        if (noted !== 'pending' && status === 'pending') pay(id, noted, -1)
        else if (noted !== 'pending') delete notes()[id]
        else if (status !== 'pending') pay(id, status)
      }
      // Still earlier ones made none.
      for (const card of cards.values()) {
        if (card.status === 'pending' && !notes()[card.id] && rt.roles.findRole(card.characterId)) noteDown(card)
      }
      if (Object.keys(notes()).join() !== known.join()) await rt.records.persistSettings()
    },
  }
}
