import { agent } from '#src/ui/agent'
import { selectElement, writeAttribute, writeClass, writeText } from '#src/ui/elements'
import { phone } from '#src/ui/phone'
import { afterReady } from '#src/ui/ready'

/** Whether roles live a life of their own, on the home. */
const worldStatusLine = (): void => {
  const { enabled } = agent().getWorldSettings()
  writeText('home-world-status', enabled ? '已启用' : '未启用')
  const status = selectElement('#home-world-status')
  if (status) writeClass(status, 'live', enabled)
}

/** The streak of the active role, in the chat's head and on the home. */
const renderChatSparkStatus = (): void => {
  const { enabled, todayLit, currentStreak } = agent().getChatSparkStatus()
  const words = `${todayLit ? '今日已点亮' : '今日待点亮'} · 连续 ${currentStreak} 天`
  writeText('home-detail-chat-spark-value', enabled ? words : '未启用')
  writeText('chat-spark-status', enabled ? `✦ ${words}` : '')
  const line = selectElement('#chat-spark-status')
  if (line) writeAttribute(line, 'hidden', enabled ? null : '')
}

export const startWorldStatus = (): void =>
  afterReady(() => {
    const show = () => {
      worldStatusLine()
      renderChatSparkStatus()
    }
    show()
    for (const change of ['morvik-settings-changed', 'morvik-profile-changed', 'morvik-chat-spark-changed'] as const) {
      phone().events.on(change, show)
    }
  })
