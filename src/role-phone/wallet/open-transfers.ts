import { saveOrUndo } from '#src/runtime/basics/save-or-undo'
import type { Runtime } from '#src/runtime/runtime'
import type { TransferNote, WalletTransfer } from '../types'
import type { Balances } from './balances'
import { settleCopies, transfersIn } from './transfer-copy-rules'
import { balanceOf, transferOf } from './wallet-rules'

/**
 * Money on its way stands in two records: balances in the settings, cards in the data. The power may go when only one
 * of them is stored. So the settings keep a note of each transfer until both records tell its end, and a start can
 * mend whichever is behind. The note is stored before there is a card: one that nobody paid for would make money.
 */
export const createOpenTransfers = (rt: Runtime, { addToRole, addToUser }: Balances) => {
  const notes = () => rt.records.settings().openTransfers

  const noteDown = (id: string, transfer: TransferNote) => {
    const { direction, characterId, amount, status, settledAt, settledBy } = transfer
    notes()[id] = { direction, characterId, amount, status, settledAt, settledBy }
  }

  /** The money that waited arrives where it was bound for, or is with its sender again. */
  const pay = ({ direction, characterId, amount }: TransferNote, status: 'received' | 'returned') =>
    (direction === 'toCharacter') === (status === 'received')
      ? addToRole(characterId, balanceOf(amount))
      : addToUser(balanceOf(amount))

  /** To the sender, and only what still waits: nothing comes back twice. */
  const takeBack = (id: string) => {
    const note = notes()[id]
    if (note?.status !== 'pending') return
    pay(note, 'returned')
    delete notes()[id]
  }

  const saveBoth = async (settledIds: string[]) => {
    await Promise.all([rt.records.persistSettings(), rt.records.persistDb()])
    for (const id of settledIds) if (notes()[id]?.status !== 'pending') delete notes()[id]
  }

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
        ({ direction, characterId, status }) =>
          direction === 'toCharacter' && characterId === roleId && status === 'pending',
      ),
    noteDown,
    pay,
    takeBack,
    putOnCards,
    /** Saves both records, in whatever order. The notes of these settled transfers have served then. */
    saveBoth,

    async debit(id: string, transfer: TransferNote) {
      if (transfer.direction === 'toUser') addToRole(transfer.characterId, -transfer.amount)
      else addToUser(-transfer.amount)
      noteDown(id, transfer)
      await saveOrUndo(rt.records.persistSettings(), () => takeBack(id))
    },

    takeBackAllOf(roleId: string) {
      for (const [id, { characterId }] of Object.entries(notes())) if (characterId === roleId) takeBack(id)
    },

    async reconcile() {
      const cards = allCards()
      const behind: string[] = []
      let changed = false
      for (const [id, note] of Object.entries(notes())) {
        const card = cards.get(id)
        if (note.status === 'pending' && card?.status === 'pending') continue
        changed = true
        if (note.status !== 'pending' && card?.status === 'pending') {
          putOnCards({ ...card, ...note })
          behind.push(id)
          continue
        }
        if (note.status === 'pending') pay(note, card?.status === 'received' ? 'received' : 'returned')
        delete notes()[id]
      }
      // Earlier versions of the app made no notes.
      for (const [id, card] of cards) {
        if (card.status !== 'pending' || notes()[id] || !rt.roles.findRole(card.characterId)) continue
        noteDown(id, card)
        changed = true
      }
      if (behind.length) await saveBoth(behind)
      else if (changed) await rt.records.persistSettings()
    },
  }
}
