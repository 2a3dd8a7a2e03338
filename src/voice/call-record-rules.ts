/** The line that a call on the iPhone's own call screen leaves in the chat. */
export const callStatusText = (call: { callState?: string; answeredAt?: number; connectedAt?: number }): string => {
  const { callState, answeredAt, connectedAt } = call
  if (connectedAt) return '📞 通话已结束'
  if (answeredAt || callState === 'answered' || callState === 'connected') return '📞 已接听 · 语音未接通'
  if (callState === 'declined') return '📞 已拒接来电'
  return callState === 'failed' ? '📞 来电连接失败' : '📞 未接来电'
}
