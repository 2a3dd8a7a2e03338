import { agent } from '../../ui/agent'
import { selectElement, writeText } from '../../ui/elements'
import { afterReady } from '../../ui/ready'

/** The days in a row on which the user and the active role have talked: under its name in the chat, and on the home. */
const renderChatSparkStatus = (): void => {
  const { enabled, todayLit, currentStreak } = agent().getChatSparkStatus()
  const text = `${todayLit ? '今日已点亮' : '今日待点亮'} · 连续 ${currentStreak} 天`
  writeText('home-detail-chat-spark-value', enabled ? text : '未启用')
  writeText('chat-spark-status', enabled ? `✦ ${text}` : '')
  const line = selectElement('#chat-spark-status')
  if (line && line.hidden === enabled) line.hidden = !enabled
}

export const startSparkStatus = (): void =>
  afterReady(() => {
    renderChatSparkStatus()
    for (const event of ['morvik-chat-spark-changed', 'morvik-profile-changed', 'morvik-settings-changed']) {
      window.addEventListener(event, renderChatSparkStatus)
    }
  })
