import { agent } from '../../ui/agent'
import { selectElement, writeClass, writeText } from '../../ui/elements'
import { afterReady } from '../../ui/ready'

/** Whether roles live a life of their own, on the home. */
const worldStatusLine = (): void => {
  const { enabled } = agent().getWorldSettings()
  writeText('home-world-status', enabled ? '已启用' : '未启用')
  const status = selectElement('#home-world-status')
  if (status) writeClass(status, 'live', enabled)
}

export const startWorldStatus = (): void =>
  afterReady(() => {
    worldStatusLine()
    window.addEventListener('morvik-settings-changed', worldStatusLine)
  })
