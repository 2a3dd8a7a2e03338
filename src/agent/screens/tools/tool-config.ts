import { html, render } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import type { Settings } from '#src/runtime/types'
import { agent } from '#src/ui/agent'
import { selectElement, writeAttribute, writeClass } from '#src/ui/elements'
import { addMarkup } from '#src/ui/late-screen'
import { hideOverlay, showOverlay } from '#src/ui/overlays/overlays'
import { showToast } from '#src/ui/overlays/toast'
import { phone } from '#src/ui/phone'
import type { ToolPermission } from '../../types'
import { createMcpServers } from './mcp-servers'
import markup from './tool-config.html?raw'
import { plannedToolLabels, type ToolLabel, toolLabels } from './tool-labels'
import './tool-config.css'

const OVERLAY = 'ov-tool-config'

type Permissions = Record<string, ToolPermission>

export interface ToolConfig {
  open(): void
}

const rowHtml = ({ name, title, description }: ToolLabel, map: 'tools' | 'plannedTools', stored: Permissions) => html`
  <label class="row">
    <span class="text"><span>${title}</span><span class="small">${description}</span></span>
    <select class="pick" data-map=${map} name=${name} .value=${live(stored[name] ?? 'ask')}>
      <option value="ask">每次询问</option>
      <option value="allow">允许</option>
      <option value="deny">禁止</option>
    </select>
  </label>
`

export const createToolConfig = (): ToolConfig => {
  addMarkup(markup)
  const { platform } = phone()
  const rounds = selectElement<HTMLSelectElement>('#tool-round-limit')!
  const list = selectElement('#tool-permissions')!

  const renderToolPermissions = ({ tools, plannedTools }: Settings) => {
    render(
      html`<div class="group">
        ${toolLabels(platform).map((label) => rowHtml(label, 'tools', tools))}
        ${plannedToolLabels(platform).map((label) => rowHtml(label, 'plannedTools', plannedTools))}
      </div>`,
      list,
    )
  }

  const chosen = (map: 'tools' | 'plannedTools'): Permissions =>
    Object.fromEntries(
      [...list.querySelectorAll<HTMLSelectElement>(`[data-map=${map}]`)].map(({ name, value }) => [
        name,
        value as ToolPermission,
      ]),
    )

  const saveToolPermissions = (): Promise<Settings> => {
    const { tools, plannedTools } = agent().getSettings()
    return agent().saveSettings({
      tools: { ...tools, ...chosen('tools') },
      plannedTools: { ...plannedTools, ...chosen('plannedTools') },
      ...(platform === 'android' && rounds.value && { agentToolRounds: Number(rounds.value) }),
    })
  }

  const mcpServers = createMcpServers(saveToolPermissions)

  const tabs = [...document.querySelectorAll(`#${OVERLAY} [role=tab]`)]
  const showTab = (shown: Element | undefined) => {
    for (const tab of tabs) {
      writeClass(tab, 'on', tab === shown)
      writeAttribute(tab, 'aria-selected', String(tab === shown))
      const panel = selectElement(`#${tab.getAttribute('aria-controls')}`)!
      writeAttribute(panel, 'hidden', tab === shown ? null : '')
    }
  }
  for (const tab of tabs) tab.addEventListener('click', () => showTab(tab))

  selectElement('#tool-config-done')!.addEventListener('click', async (event) => {
    event.preventDefault()
    try {
      await saveToolPermissions()
    } catch (error) {
      showToast(`没有保存：${(error as Error).message}`)
    }
    // This is the only way out, also when nothing can be saved.
    hideOverlay(OVERLAY)
  })

  return {
    open() {
      const settings = agent().getSettings()
      renderToolPermissions(settings)
      mcpServers.renderMcpServers(settings)
      writeAttribute(selectElement('#tool-rounds')!, 'hidden', platform === 'android' ? null : '')
      rounds.value = String(settings.agentToolRounds || 5)
      showTab(tabs[0])
      showOverlay(OVERLAY)
    },
  }
}
