import type { VoiceMessage } from '#src/agent/types'
import type { WalletTransfer } from '#src/role-phone/types'
import type { ShownMessage } from '../types'

const FEET = { pending: '等待领取或退回', returned: '已退回', received: '已到账' }
const ANDROID_FEET = { pending: '待领取', returned: '已退回', received: '✓ 已领取' }

/** The words of a transfer card. */
export const transferCardText = (transfer: WalletTransfer, android: boolean) => {
  const toUser = transfer.direction === 'toUser'
  const receiver = (transfer.receiverName || (toUser ? '你' : 'TA')).trim() || 'TA'
  const status = transfer.status === 'pending' || transfer.status === 'returned' ? transfer.status : 'received'
  const sum = Math.max(0, Number(transfer.amount) || 0)
  const yuan = sum.toFixed(2)
  const title = toUser ? '转账给你' : `转账给 ${receiver}`
  return {
    status,
    title,
    amount: `¥${android ? yuan.replace(/\B(?=(\d{3})+\.)/g, ',') : yuan}`,
    note: (transfer.note ?? '').trim() || title,
    icon: android && status === 'received' ? '✓' : '¥',
    foot: android ? `转账 · ${ANDROID_FEET[status]}` : `微信转账 · ${FEET[status]}`,
    /** A line below the message, once the money was taken. */
    tip: android && status === 'received' ? (toUser ? '你已领取了这笔转账' : `${receiver}已领取你的转账`) : '',
    canSettle: status === 'pending' && toUser && !!transfer.id,
  }
}

/** What can be listened to of a message. */
export const voiceItemsOf = ({
  role,
  content,
  voiceMessages,
  voiceMessage,
  voiceNote,
}: ShownMessage): Partial<VoiceMessage>[] => {
  if (role === 'assistant') {
    if (voiceMessages?.length) return [...voiceMessages]
    return voiceMessage ? [voiceMessage] : []
  }
  if (!voiceNote?.audioDataUrl) return []
  const { audioDataUrl, duration, failed } = voiceNote
  const unheard = failed ? `（没能听清：${failed}）` : '（没能听清）'
  return [{ audioDataUrl, duration, transcript: content === '[语音]' ? unheard : content }]
}
