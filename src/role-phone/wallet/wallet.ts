import { successfulOutputs } from '#src/agent/tools/execution-rules'
import type { ToolExecution } from '#src/agent/types'
import { saveOrUndo } from '#src/runtime/basics/save-or-undo'
import { nonNegative } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { Wallets, WalletTransaction, WalletTransfer } from '../types'
import { createBalances } from './balances'
import { createOpenTransfers } from './open-transfers'
import { settleCopies, transfersIn } from './transfer-copy-rules'
import { balanceOf, toCents, transferAmount, transferNote, transferOf, yuanText } from './wallet-rules'

type TransferRequest = { amount: unknown; note?: unknown }

/** What the role's tool answers; the reply it belongs to shows it as a card. */
export interface RoleTransfer {
  ok: true
  transferId: string
  amount: number
  note: string
  balance: number
  characterId: string
  message: string
}

/**
 * The simulated money of the user and the roles. A transfer leaves its sender at once and waits on a
 * message until the receiver takes or returns it.
 */
export interface Wallet {
  /**
   * Debits the user and saves that; only then `putCard` may put the transfer into a chat. Where one of them fails,
   * the money is back.
   */
  createUserTransfer<Card>(
    roleId: string,
    request: TransferRequest,
    putCard: (transfer: WalletTransfer) => Card,
  ): Promise<Card>
  /** Debits the role and saves. */
  createRoleTransfer(roleId: string, request: TransferRequest): Promise<RoleTransfer>
  /** The card of the last transfer that the role made in one reply. */
  transferFromToolCalls(roleId: string, executions: ToolExecution[]): WalletTransfer | null
  /** Gives the role back what it sent in a reply, unless a stored message carries it. */
  returnUnsentTransfers(executions: ToolExecution[]): Promise<void>
  /**
   * Carries out the deletion of messages, versions or the whole conversation, and saves. A pending transfer
   * whose last card goes with it is returned to its sender.
   */
  deleteReturningTransfers(conversationId: string, deletion: () => void): Promise<void>
  /** Returns all that is pending between the user and a role that is being deleted; the caller saves. */
  returnTransfersOfRole(roleId: string): void
  /** At a start: mends what a power cut has left between the balances and the cards. */
  reconcile(): Promise<void>
  /** Whether money of the user's waits for the role. Asking costs nothing, however many messages there are. */
  hasPendingTransferToCharacter(roleId: string): boolean
  findPendingTransferToCharacter(
    roleId: string,
    transferId?: string,
  ): (WalletTransfer & { conversationId: string }) | null
  settleWalletTransfer(
    transferId: string,
    action?: 'receive' | 'return',
    by?: 'user' | 'character',
  ): Promise<WalletTransfer>
  /** The user's, or a role's; newest first. */
  getWalletTransactions(owner?: string): WalletTransaction[]
  getWallets(): Wallets
  setUserWalletBalance(value: unknown): Promise<number>
  setCharacterWalletBalance(roleId: string, value: unknown): Promise<number>
  simulateTransfer(request: {
    profileId: string
    amount: unknown
    direction?: 'toCharacter' | 'toUser'
  }): Promise<Wallets>
}

export const createWallet = (rt: Runtime): Wallet => {
  const balances = createBalances(rt)
  const { roleBalance, putRoleBalance, putUserBalance } = balances
  const openTransfers = createOpenTransfers(rt, balances)

  const versionsOf = (conversationId: string) => rt.conversations.findConversation(conversationId)?.branchPoints

  const transfersOfChat = (conversationId: string) =>
    transfersIn(rt.conversations.conversationMessages(conversationId), versionsOf(conversationId))

  /**
   * A balance that could not be saved is taken back, or the next save would store what was reported as failed.
   * What has moved meanwhile stays moved.
   */
  const setBalance = async (value: unknown, read: () => number, put: (balance: number) => void) => {
    const [before, balance] = [read(), nonNegative(value)]
    put(balance)
    await saveOrUndo(rt.records.persistSettings(), () => {
      put(read() === balance ? before : toCents(read() - balance + before))
    })
    return balance
  }

  const setUserWalletBalance = (value: unknown) =>
    setBalance(value, () => rt.records.settings().userWalletBalance, putUserBalance)

  const setCharacterWalletBalance = async (roleId: string, value: unknown) => {
    if (!rt.roles.findRole(roleId)) return 0
    const read = () => rt.roles.findRole(roleId)?.character.walletBalance ?? 0
    return setBalance(value, read, (balance) => putRoleBalance(roleId, balance))
  }

  const cardOf = (transferId: string) => rt.records.db().messages.find((one) => transferOf(one)?.id === transferId)

  const newTransferId = () => `transfer_${rt.newId()}`

  const getWallets = (): Wallets => {
    const settings = rt.records.settings()
    return {
      userBalance: settings.userWalletBalance,
      characters: settings.profiles.map(({ id, character }) => ({
        id,
        name: rt.roles.profileName(id),
        balance: character.walletBalance,
      })),
    }
  }

  return {
    getWallets,

    async createUserTransfer(roleId, request, putCard) {
      const amount = transferAmount(request.amount)
      const role = rt.roles.requireActingRole(roleId)
      if (balanceOf(rt.records.settings().userWalletBalance) < amount) throw new Error('我的余额不足')
      const transfer: WalletTransfer = {
        id: newTransferId(),
        kind: 'wechat',
        direction: 'toCharacter',
        amount,
        note: transferNote(request.note),
        senderName: rt.roles.userDisplayName(),
        receiverName: role.character.name.trim() || 'TA',
        status: 'pending',
        characterId: roleId,
        createdAt: rt.phone.clock.now(),
      }
      await openTransfers.debit(transfer)
      try {
        rt.roles.requireActingRole(roleId)
        return putCard(transfer)
      } catch (error) {
        openTransfers.takeBack(transfer.id)
        throw error
      }
    },

    async createRoleTransfer(roleId, request) {
      const amount = transferAmount(request.amount)
      rt.roles.requireActingRole(roleId)
      const balance = roleBalance(roleId)
      if (balance < amount) {
        throw new Error(`你的支付宝余额不足，只有 ${yuanText(balance)}；数目不合你的人设，就先设好余额再转`)
      }
      const id = newTransferId()
      await openTransfers.debit({ id, direction: 'toUser', characterId: roleId, amount })
      return {
        ok: true,
        transferId: id,
        amount,
        note: transferNote(request.note),
        balance: roleBalance(roleId),
        characterId: roleId,
        message: `已向用户发起转账 ${yuanText(amount)}，等待用户领取或退回`,
      }
    },

    transferFromToolCalls(roleId, executions) {
      const output = successfulOutputs(executions, 'transfer_to_user')
        .filter(({ amount }) => Number(amount) > 0)
        .pop()
      if (!output) return null
      return {
        id: String(output.transferId || newTransferId()),
        kind: 'wechat',
        direction: 'toUser',
        amount: transferAmount(output.amount),
        note: transferNote(output.note),
        senderName: rt.roles.findRole(roleId)?.character.name.trim() || 'TA',
        receiverName: rt.roles.userDisplayName(),
        status: 'pending',
        characterId: String(output.characterId || roleId),
        createdAt: rt.phone.clock.now(),
      }
    },

    async returnUnsentTransfers(executions) {
      const made = successfulOutputs(executions, 'transfer_to_user')
      if (!made.length) return
      const sent = new Set(rt.records.db().messages.map((message) => message.transfer?.id))
      const unsent = made.map(({ transferId }) => String(transferId)).filter((id) => !sent.has(id))
      if (!unsent.length) return
      unsent.forEach(openTransfers.takeBack)
      await rt.records.persistSettings()
    },

    async deleteReturningTransfers(conversationId, deletion) {
      const before = transfersOfChat(conversationId)
      deletion()
      const after = transfersOfChat(conversationId)
      const returned: string[] = []
      for (const transfer of before.values()) {
        // Older versions of the app settled the live card only, and that may be the one that went.
        if (transfer.status !== 'pending') settleCopies(versionsOf(conversationId), transfer)
        else if (!after.has(transfer.id)) {
          openTransfers.noteDown(transfer)
          settleCopies(versionsOf(conversationId), {
            ...transfer,
            status: 'returned',
            settledAt: rt.phone.clock.now(),
          })
          returned.push(transfer.id)
        }
      }
      await rt.records.persistDb()
      if (!returned.length) return
      returned.forEach(openTransfers.takeBack)
      await rt.records.persistSettings()
    },

    returnTransfersOfRole: openTransfers.takeBackAllOf,
    reconcile: openTransfers.reconcile,

    hasPendingTransferToCharacter: openTransfers.awaits,
    findPendingTransferToCharacter(roleId, transferId) {
      const { messages } = rt.records.db()
      for (let at = messages.length - 1; at >= 0; at -= 1) {
        const message = messages[at]!
        const transfer = transferOf(message)
        if (
          transfer?.direction === 'toCharacter' &&
          transfer.status === 'pending' &&
          transfer.characterId === roleId &&
          (!transferId || transfer.id === transferId)
        ) {
          return { ...transfer, conversationId: message.conversationId }
        }
      }
      return null
    },

    async settleWalletTransfer(transferId, action = 'receive', by = 'user') {
      const message = cardOf(transferId)
      const transfer = message && transferOf(message)
      if (!transfer) throw new Error('这笔转账记录不存在')
      if (transfer.direction !== (by === 'character' ? 'toCharacter' : 'toUser')) {
        throw new Error(by === 'character' ? '这笔转账不是发给当前角色的' : '这笔转账应由收款角色决定领取或退回')
      }
      if (transfer.status !== 'pending') {
        throw new Error(transfer.status === 'returned' ? '这笔转账已经退回' : '这笔转账已经领取')
      }
      if (!rt.roles.findRole(transfer.characterId)) throw new Error('转账角色已经不存在，暂时无法处理')
      if (action !== 'receive' && action !== 'return') throw new Error('未知的转账操作')

      const settled: WalletTransfer = {
        ...transfer,
        status: action === 'return' ? 'returned' : 'received',
        settledAt: rt.phone.clock.now(),
        settledBy: by,
      }
      openTransfers.noteDown({ ...transfer, amount: transferAmount(transfer.amount) })
      openTransfers.putOnCards(settled)
      await saveOrUndo(rt.records.persistDb(), () => openTransfers.putOnCards(transfer))
      openTransfers.pay(transferId, settled.status)
      // Should this fail, the stored card tells the next start to pay.
      await rt.records.persistSettings().catch(console.warn)
      rt.phone.events.emit('morvik-wallet-changed', { transferId, status: settled.status })
      return { ...settled }
    },

    getWalletTransactions(owner = 'user') {
      const incoming = owner === 'user' ? 'toUser' : 'toCharacter'
      const rows: WalletTransaction[] = []
      for (const message of rt.records.db().messages) {
        const transfer = transferOf(message)
        if (!transfer?.amount || (owner !== 'user' && transfer.characterId !== owner)) continue
        rows.push({
          ...transfer,
          direction: transfer.direction === incoming ? 'in' : 'out',
          messageId: message.id,
          createdAt: transfer.createdAt || message.createdAt,
        })
      }
      return rows.sort((a, b) => b.createdAt - a.createdAt)
    },

    setUserWalletBalance,
    setCharacterWalletBalance,

    async simulateTransfer({ profileId, amount: value, direction = 'toCharacter' }) {
      const amount = nonNegative(value)
      const role = rt.roles.findRole(profileId)
      if (!role || !amount) throw new Error('请填写有效的转账金额')
      const { userWalletBalance } = rt.records.settings()
      const { walletBalance } = role.character
      const toUser = direction === 'toUser'
      if ((toUser ? walletBalance : userWalletBalance) < amount) {
        throw new Error(toUser ? '对方余额不足' : '我的余额不足')
      }
      const change = toUser ? amount : -amount
      // They share one save.
      await Promise.all([
        setUserWalletBalance(userWalletBalance + change),
        setCharacterWalletBalance(profileId, walletBalance - change),
      ])
      return getWallets()
    },
  }
}
