import { render } from 'lit-html'
import { agent } from '#src/ui/agent'
import { selectElement, writeAttribute, writeText } from '#src/ui/elements'
import { avatarOf, homeAvatarHtml } from '#src/ui/pictures/avatar'

/** Who is here: in the chat's head, in an empty chat, and as the page's title. */
export const refreshRoleHeader = (): void => {
  const { character, provider } = agent().getSettings()
  const name = character.name.trim()
  writeText('agent-name-top', name || 'vemo')
  writeText('ios-imsg-name-text', name || '未命名')
  writeAttribute(selectElement('.ios-imsg-name')!, 'aria-label', `${name || '未命名'}，查看详情`)
  writeText('agent-status-top', character.signature || (provider.apiKey ? '在这里' : '等待连接模型'))
  writeText('agent-empty-sub', name ? `${name} 在这里` : '还没有名字，但已经留好了位置')
  writeAttribute(selectElement('#agent-empty-connect')!, 'hidden', provider.apiKey ? '' : null)
  writeText('wxios-topbar-title', character.userRemark.trim() || name || '微信')
  for (const id of ['agent-avatar-top', 'agent-avatar-empty']) {
    render(homeAvatarHtml(avatarOf(character), name || 'vemo'), selectElement(`#${id}`)!)
  }
  document.title = name ? `${name} · vemo` : 'vemo'
}
