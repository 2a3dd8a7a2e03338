import { successfulOutputs } from '#src/agent/tools/execution-rules'
import type { ChatMessage, ToolExecution } from '#src/agent/types'
import { saveOrUndo } from '#src/runtime/basics/save-or-undo'
import { nonNegative } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { Wallets, WalletTransaction, WalletTransfer } from '../types'
import { settleCopies, transfersIn } from './transfer-copy-rules'
import { BALANCE_CHANGED, balanceOf, toCents, transferAmount, transferNote, transferOf, yuanText } from './wallet-rules'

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
  /** Debits the user; the caller saves the settings. */
  createUserTransfer(roleId: string, request: TransferRequest): WalletTransfer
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
  /** Returns all that is pending in the chats of a role that is being deleted; the caller saves. */
  returnTransfersOfRole(roleId: string): void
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
  const roleBalance = (roleId: string) => balanceOf(rt.roles.findRole(roleId)?.character.walletBalance)

  const putRoleBalance = (roleId: string, walletBalance: number) => {
    rt.roles.patchCharacter(roleId, { walletBalance })
    rt.phone.events.emit(BALANCE_CHANGED)
  }

  const putUserBalance = (balance: number) => {
    rt.records.settings().userWalletBalance = balance
    rt.phone.events.emit(BALANCE_CHANGED)
  }

  const addToRole = (roleId: string, amount: number) => putRoleBalance(roleId, toCents(roleBalance(roleId) + amount))

  const addToUser = (amount: number) =>
    putUserBalance(toCents(balanceOf(rt.records.settings().userWalletBalance) + amount))

  const versionsOf = (conversationId: string) => rt.conversations.findConversation(conversationId)?.branchPoints

  const transfersOfChat = (conversationId: string) =>
    transfersIn(rt.conversations.conversationMessages(conversationId), versionsOf(conversationId))

  const payBack = ({ direction, characterId, amount }: WalletTransfer) =>
    direction === 'toUser' ? addToRole(characterId, balanceOf(amount)) : addToUser(balanceOf(amount))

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

  const cardOf = (transferId: string) => rt.records.db().messages.find((one) => transferOf(one)?.id === transferId)

  /** Writes the transfer on its card and all copies, moves the money that goes with that, and saves both. */
  const book = (card: ChatMessage, transfer: WalletTransfer, toRole: boolean, amount: number) => {
    if (toRole) addToRole(transfer.characterId, amount)
    else addToUser(amount)
    rt.messages.update(
      (one) => one === card,
      () => ({ transfer }),
    )
    settleCopies(versionsOf(card.conversationId), transfer)
    return Promise.all([rt.records.persistSettings(), rt.records.persistDb()])
  }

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

    createUserTransfer(roleId, request) {
      const amount = transferAmount(request.amount)
      const role = rt.roles.requireActingRole(roleId)
      if (balanceOf(rt.records.settings().userWalletBalance) < amount) throw new Error('我的余额不足')
      addToUser(-amount)
      return {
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
    },

    async createRoleTransfer(roleId, request) {
      const amount = transferAmount(request.amount)
      rt.roles.requireActingRole(roleId)
      if (roleBalance(roleId) < amount) throw new Error('你的支付宝余额不足')
      addToRole(roleId, -amount)
      const transfer: RoleTransfer = {
        ok: true,
        transferId: newTransferId(),
        amount,
        note: transferNote(request.note),
        balance: roleBalance(roleId),
        characterId: roleId,
        message: `已向用户发起转账 ${yuanText(amount)}，等待用户领取或退回`,
      }
      await saveOrUndo(rt.records.persistSettings(), () => {
        // The tool fails, so no card will carry the money.
        addToRole(roleId, amount)
      })
      return transfer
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
      const unsent = made.filter(({ transferId }) => !sent.has(String(transferId)))
      if (!unsent.length) return
      for (const { characterId, amount } of unsent) addToRole(String(characterId), Number(amount))
      await rt.records.persistSettings()
    },

    async deleteReturningTransfers(conversationId, deletion) {
      const before = transfersOfChat(conversationId)
      deletion()
      const after = transfersOfChat(conversationId)
      let returned = false
      for (const transfer of before.values()) {
        // Older versions of the app settled the live card only, and that may be the one that went.
        if (transfer.status !== 'pending') settleCopies(versionsOf(conversationId), transfer)
        else if (!after.has(transfer.id)) {
          payBack(transfer)
          settleCopies(versionsOf(conversationId), { ...transfer, status: 'returned', settledAt: rt.phone.clock.now() })
          returned = true
        }
      }
      await Promise.all([rt.records.persistDb(), returned && rt.records.persistSettings()])
    },

    returnTransfersOfRole(roleId) {
      for (const { id, characterId } of rt.records.db().conversations) {
        if (characterId !== roleId) continue
        for (const transfer of transfersOfChat(id).values()) if (transfer.status === 'pending') payBack(transfer)
      }
    },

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

      const amount = transferAmount(transfer.amount)
      const toRole = (by === 'character') === (action === 'receive')
      const settled: WalletTransfer = {
        ...transfer,
        status: action === 'return' ? 'returned' : 'received',
        settledAt: rt.phone.clock.now(),
        settledBy: by,
      }
      await book(message, settled, toRole, amount).catch(async (error) => {
        // With only one of the two records stored, the next start would pay the money twice or never.
        const card = cardOf(transferId)
        const held = toRole ? roleBalance(transfer.characterId) : rt.records.settings().userWalletBalance
        if (card && held >= amount) await book(card, transfer, toRole, -amount).catch(() => {})
        throw error
      })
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

    setUserWalletBalance: (value) => setBalance(value, () => rt.records.settings().userWalletBalance, putUserBalance),

    async setCharacterWalletBalance(roleId, value) {
      if (!rt.roles.findRole(roleId)) return 0
      const read = () => rt.roles.findRole(roleId)?.character.walletBalance ?? 0
      return setBalance(value, read, (balance) => putRoleBalance(roleId, balance))
    },

    async simulateTransfer({ profileId, amount: value, direction = 'toCharacter' }) {
      const amount = nonNegative(value)
      const role = rt.roles.findRole(profileId)
      if (!role || !amount) throw new Error('请填写有效的转账金额')
      const settings = rt.records.settings()
      const toUser = direction === 'toUser'
      const given = toUser ? role.character.walletBalance : settings.userWalletBalance
      if (given < amount) throw new Error(toUser ? '对方余额不足' : '我的余额不足')
      const change = toUser ? amount : -amount
      putUserBalance(settings.userWalletBalance + change)
      putRoleBalance(profileId, role.character.walletBalance - change)
      await rt.records.persistSettings()
      return getWallets()
    },
  }
}
