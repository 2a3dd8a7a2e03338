import { html, nothing, render } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import type { Settings } from '#src/runtime/types'
import { agent } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import { selectElement, writeText } from '#src/ui/elements'
import { ask } from '#src/ui/overlays/dialog'
import { completeAddress } from '../../address-rules'
import type { McpServer } from '../../types'

const nameOf = ({ name }: McpServer): string => name || '未命名 MCP'

export interface McpServers {
  renderMcpServers(settings: Settings): void
}

/** `savePermissions` keeps what was chosen on the same screen before anything else is saved. */
export const createMcpServers = (savePermissions: () => Promise<Settings>): McpServers => {
  const field = (id: string) => selectElement<HTMLInputElement>(`#${id}`)!
  /** How the last try with a server went. */
  let told: Record<string, string> = {}

  const draw = ({ mcpServers }: Settings) => {
    const empty = html`<p class="note">还没有连接外部 MCP。内置工具不需要填写地址。</p>`
    render(mcpServers.length ? mcpServers.map(serverHtml) : empty, field('mcp-list'))
  }

  const save = async (change: (servers: McpServer[]) => McpServer[]) =>
    draw(await agent().saveSettings({ mcpServers: change(agent().getSettings().mcpServers) }))

  const change = (how: (servers: McpServer[]) => McpServer[]) => attempt(() => save(how), '没有保存')

  const tell = (id: string, text: string) => {
    told[id] = text
    draw(agent().getSettings())
  }

  const test = async (server: McpServer) => {
    tell(server.id, `正在连接 ${nameOf(server)}…`)
    try {
      const tools = await agent().testMcp(server)
      const titles = tools.map(({ title, name }) => title || name).join('、')
      tell(server.id, `✓ 连接成功，发现 ${tools.length} 个工具：\n${titles || '服务未暴露工具'}`)
    } catch (error) {
      tell(server.id, `连接失败：${(error as Error).message}`)
    }
  }

  const remove = async (server: McpServer) => {
    const note = '地址和令牌会一起删掉。'
    if (!(await ask({ title: `移除「${nameOf(server)}」？`, note, yes: '移除', no: '取消', danger: true }))) return
    await change((servers) => servers.filter(({ id }) => id !== server.id))
  }

  const enable = (server: McpServer, { target }: Event) => {
    const enabled = (target as HTMLInputElement).checked
    return change((servers) => servers.map((one) => (one.id === server.id ? { ...one, enabled } : one)))
  }

  const serverHtml = (server: McpServer) => html`
    <div class="card mcp-server">
      <label class="choice">
        <span class="text"><span>${nameOf(server)}</span><span class="small">${server.url}</span></span>
        <input
          type="checkbox"
          class="switch"
          role="switch"
          aria-label=${`启用 ${nameOf(server)}`}
          .checked=${live(server.enabled)}
          @change=${(event: Event) => enable(server, event)}
        />
      </label>
      <div class="actions">
        <button class="button slim danger" @click=${() => remove(server)}>移除</button>
        <button class="button slim quiet" @click=${() => test(server)}>测试并读取工具</button>
      </div>
      ${told[server.id] ? html`<p class="told" role="status">${told[server.id]}</p>` : nothing}
    </div>
  `

  const add = async () => {
    const url = completeAddress(field('mcp-url').value)
    if (!url) return writeText('mcp-status', '请先填写 MCP 地址。')
    const server: McpServer = {
      id: `srv_${Date.now().toString(36)}`,
      name: field('mcp-name').value.trim() || '未命名 MCP',
      url,
      token: field('mcp-token').value.trim(),
      enabled: true,
    }
    await savePermissions()
    await save((servers) => [...servers, server])
    for (const id of ['mcp-name', 'mcp-url', 'mcp-token']) field(id).value = ''
    writeText('mcp-status', '已添加。建议现在测试连接。')
  }

  const addButton = field('mcp-add')
  addButton.addEventListener('click', async () => {
    addButton.disabled = true
    await attempt(add, '没有保存')
    addButton.disabled = false
  })

  return {
    renderMcpServers(settings) {
      told = {}
      writeText('mcp-status', '')
      draw(settings)
    },
  }
}
