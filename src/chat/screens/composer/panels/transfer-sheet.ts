import { render } from 'lit-html'
import { yuanText } from '#src/role-phone/wallet/wallet-rules'
import { agent } from '#src/ui/agent'
import { selectElement, writeText } from '#src/ui/elements'
import { hideOverlay, showOverlay } from '#src/ui/overlays/overlays'
import { showToast } from '#src/ui/overlays/toast'
import { homeAvatarHtml } from '#src/ui/pictures/avatar'
import { replyInFlight } from '../../chat-state'
import { sendMessage } from '../send-message'

const SHEET = 'ov-chat-transfer'
const MOST = 99_999_999.99

const field = (name: string): HTMLInputElement => selectElement<HTMLInputElement>(`#transfer-compose-${name}`)!

export const openTransferSheet = (): void => {
  const { character } = agent().getSettings()
  const name = character.name.trim() || 'TA'
  render(homeAvatarHtml(character.avatar, name), selectElement('#transfer-compose-avatar')!)
  writeText('transfer-compose-title', `转账给 ${name}`)
  writeText('transfer-compose-balance', `我的余额 ${yuanText(agent().getWallets().userBalance)}`)
  field('amount').value = ''
  field('note').value = ''
  // The money would go to another role than the one that the sheet names.
  showOverlay(SHEET, { ofRole: 'always' })
  setTimeout(() => field('amount').focus(), 80)
}

const problemOf = (amount: number, balance: number): string => {
  if (replyInFlight()) return 'TA 还在回话，等这句说完再转账'
  if (!(amount > 0)) return '请输入有效的转账金额'
  if (amount > MOST) return '单笔转账金额过大'
  return amount > balance ? '我的余额不足，可以在「我的 → 我的支付宝」设置' : ''
}

const sendTransfer = (): void => {
  const amount = Math.round(Number(field('amount').value) * 100) / 100
  const problem = problemOf(amount, agent().getWallets().userBalance)
  if (problem) {
    showToast(problem)
    return
  }
  const { activeProfileId, character, userProfile } = agent().getSettings()
  hideOverlay(SHEET)
  void sendMessage({
    transfer: {
      id: '',
      kind: 'wechat',
      direction: 'toCharacter',
      amount,
      note: field('note').value.trim(),
      senderName: (userProfile.name || character.userName).trim() || '你',
      receiverName: character.name.trim() || 'TA',
      status: 'pending',
      characterId: activeProfileId,
      createdAt: Date.now(),
    },
  })
}

export const startTransferSheet = (): void => {
  selectElement('#transfer-compose-send')!.addEventListener('click', sendTransfer)
}
