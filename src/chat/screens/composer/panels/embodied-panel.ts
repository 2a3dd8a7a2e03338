import { render } from 'lit-html'
import type { AffectionateActionName } from '#src/agent/types'
import { agent } from '#src/ui/agent'
import { closedButtonHtml } from '#src/ui/closed-door'
import { selectElement, writeAttribute, writeStyle, writeText } from '#src/ui/elements'
import { onOverlaysChanged } from '#src/ui/overlays/overlays'
import { phone } from '#src/ui/phone'
import { afterReady } from '#src/ui/ready'
import { localStore, storeIfRoom } from '#src/ui/stored/local-store'
import { scheduleComposerClearance } from '../composer'
import { sendMessage } from '../send-message'

const COLLAPSED = 'vemo_embodied_collapsed'

const INTENTS: Record<string, string> = {
  steady: '心绪平稳',
  close: '想靠近',
  tease: '有点心热',
  comfort: '需要安抚',
  explore: '想多了解',
  rest: '想慢一点',
  solo_candidate: '余韵浮现',
}

const show = (id: string, shown: boolean): void => writeAttribute(selectElement(`#${id}`)!, 'hidden', shown ? null : '')

const meter = (name: string, value = 0): void => {
  const percent = `${Math.min(100, Math.max(0, Math.round(value * 100)))}%`
  writeStyle(selectElement(`#embodied-${name}-bar`)!, 'width', percent)
  writeText(`embodied-${name}-value`, percent)
}

/** What the role feels in this moment, and the gestures one can make towards it. */
const renderEmbodiedPanel = (): void => {
  const { character, activeProfileId } = agent().getSettings()
  const snapshot = character.embodiedEnabled ? agent().getEmbodiedSnapshot() : null
  const collapsed = localStore.getItem(COLLAPSED) !== '0'
  show('embodied-layer', !!snapshot && !collapsed)
  show('embodied-expand', !!snapshot && collapsed)
  show('plus-embodied', !!snapshot)
  scheduleComposerClearance()
  if (!snapshot) return
  writeText('embodied-status-title', `${character.name.trim() || 'TA'} 的此刻心绪`)
  writeText('embodied-intent', INTENTS[snapshot.intent] ?? '心绪平稳')
  meter('attachment', snapshot.drives.attachment)
  meter('libido', snapshot.drives.libido)
  meter('arousal', snapshot.arousal)
  // Not even an empty bar.
  for (const part of document.querySelectorAll('#embodied-status [data-desire]')) {
    writeAttribute(part, 'hidden', snapshot.minor ? '' : null)
  }
  render(closedButtonHtml(activeProfileId, '只有「拍一拍」'), selectElement('#embodied-closed')!)
  for (const chip of document.querySelectorAll<HTMLElement>('#interaction-chips [data-interaction]')) {
    const gesture = agent().affectionateAction(chip.dataset.interaction as AffectionateActionName)
    writeAttribute(chip, 'hidden', gesture ? null : '')
    writeAttribute(chip, 'aria-label', gesture?.eventLabel ?? '')
  }
}

export const setEmbodiedCollapsed = (collapsed: boolean): void => {
  storeIfRoom(COLLAPSED, collapsed ? '1' : '0')
  renderEmbodiedPanel()
}

export const startEmbodiedPanel = (): void => {
  selectElement('#embodied-collapse')!.addEventListener('click', () => setEmbodiedCollapsed(true))
  selectElement('#embodied-expand')!.addEventListener('click', () => setEmbodiedCollapsed(false))
  selectElement('#interaction-chips')!.addEventListener('click', ({ target }) => {
    const chip = (target as Element).closest<HTMLElement>('[data-interaction]')
    if (chip) void sendMessage({ interaction: chip.dataset.interaction as AffectionateActionName })
  })
  phone().events.on('morvik-settings-changed', renderEmbodiedPanel)
  // A memory may have been mended that had closed a part of it.
  onOverlaysChanged(renderEmbodiedPanel)
  afterReady(renderEmbodiedPanel)
}
