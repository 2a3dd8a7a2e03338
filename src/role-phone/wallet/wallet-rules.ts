import type { CallMessage, ChatMessage } from '#src/agent/types'
import { nonNegative, numberOf, shortText } from '#src/runtime/basics/value-rules'
import type { WalletTransaction, WalletTransfer } from '../types'

const MOST_PER_TRANSFER = 99_999_999.99

/** They bring the tools for wishes and the shop into a turn. */
export const SHOPPING_WORDS =
  /购物|商城|商店|下单|付款|买东西|买给|想买|商品|货|卖|上架|下架|逛店|心愿单|礼物|送我|多少钱|价格|几块钱/

/** Of the page's window, at once and for whatever reason. A settled card is told by `morvik-wallet-changed`. */
export const BALANCE_CHANGED = 'vemo-balance-changed'

export const toCents = (yuan: number): number => Math.round(yuan * 100) / 100

export const transferAmount = (value: unknown): number => {
  const amount = toCents(numberOf(value))
  if (amount <= 0) throw new Error('转账金额必须大于 0')
  if (amount > MOST_PER_TRANSFER) throw new Error('单笔转账金额过大')
  return amount
}

/** A stored balance as money moves count it. */
export const balanceOf = (stored: unknown): number => toCents(nonNegative(stored))

export const transferNote = (note: unknown): string => shortText(note, 40)

export const yuanText = (amount: number): string => `¥${amount.toFixed(2)}`

const statusText = { pending: '等待对方领取或退回', returned: '已退回', received: '已到账' }

/** The transfer as the model reads it, in place of the user's text. */
export const transferPromptText = (transfer: WalletTransfer, userName: string): string => {
  const [sender, receiver] = transfer.direction === 'toUser' ? ['TA', userName] : [userName, 'TA']
  const note = transferNote(transfer.note)
  return `[微信转账] ${(transfer.senderName || sender).trim()}向${(transfer.receiverName || receiver).trim()}转账 ${yuanText(
    transferAmount(transfer.amount),
  )}${note && `，备注：${note}`}。${statusText[transfer.status]}。`
}

const sumText = ({ amount, note }: Pick<WalletTransfer, 'amount' | 'note'>): string =>
  `${yuanText(amount)}${note && `，备注：${note}`}`

/** What a message says of its money. The words of the user's transfer are those of the moment when it was sent. */
export const wordsWithTransfer = (
  { role, content = '', transfer }: CallMessage,
  whileOpen = statusText.pending,
): string => {
  if (!transfer) return content
  const state = transfer.status === 'pending' ? whileOpen : statusText[transfer.status]
  // Who has told no name is "你" on the card, and a role would take that for itself.
  if (role === 'user') return content.replace(statusText.pending, state).replace(/^(\[微信转账\] )你向/, '$1TA 向')
  return `${content}\n[转账给用户 ${sumText(transfer)}。${state}。]`
}

/** A row of a role's wallet, as the role is told. */
export const transactionText = (row: WalletTransaction): string => {
  const [sent, receiver] = row.direction === 'out' ? ['你转给 TA', 'TA '] : ['TA 转给你', '你']
  const state = { pending: '还没有处理', returned: '退回了', received: '收下了' }[row.status]
  return `${sent} ${sumText(row)}，${receiver}${state}`
}

/** The message's transfer; old ones took their id and role from the message. */
export const transferOf = (message: ChatMessage): WalletTransfer | undefined =>
  message.transfer
    ? {
        ...message.transfer,
        id: message.transfer.id || message.id,
        characterId: message.transfer.characterId || message.characterId,
      }
    : undefined
