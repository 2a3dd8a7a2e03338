import { render } from 'lit-html'
import type { RoleProfile, Settings } from '#src/runtime/types'
import { agent } from '#src/ui/agent'
import { bindSwitch } from '#src/ui/controls/switch'
import { selectElement, writeClass, writeText } from '#src/ui/elements'
import { avatarOf, homeAvatarHtml } from '#src/ui/pictures/avatar'

const relationOf = ({ relationships }: Settings, name: string): string =>
  relationships.find(({ left, right }) => left === name || right === name)?.type ?? '未设置'

/** The panel always shows the active role. */
export const renderRoleDetail = (settings: Settings, role: RoleProfile, model: string): void => {
  const { character } = role
  const name = character.name.trim() || '未命名'
  const avatar = selectElement('#home-detail-avatar')
  if (avatar) render(homeAvatarHtml(avatarOf(character), name, !character.dormant), avatar)
  writeText('home-detail-name', name)
  writeText('home-detail-model', model)
  writeText('home-detail-relations-value', relationOf(settings, character.name))
  writeText('home-detail-remarks-value', character.userRemark || character.assistantRemark || '未设置')
  const proactive = selectElement<HTMLInputElement>('#home-detail-proactive')
  const dormant = selectElement<HTMLInputElement>('#home-detail-dormant')
  if (!proactive || !dormant) return
  proactive.checked = character.proactiveEnabled !== false
  proactive.disabled = character.dormant
  writeClass(proactive.parentElement!, 'resting', character.dormant)
  proactive.parentElement!.title = character.dormant ? '休眠期间 TA 不会主动来找你' : ''
  dormant.checked = character.dormant
}

export const startRoleDetail = (): void => {
  bindSwitch('home-detail-proactive', {
    isOn: () => agent().getSettings().character.proactiveEnabled,
    save: (proactiveEnabled) => agent().saveSettings({ character: { proactiveEnabled } }),
    told: (on) => (on ? '允许 TA 主动来找你' : '已关闭这个角色的主动消息'),
  })
  bindSwitch('home-detail-dormant', {
    isOn: () => agent().getSettings().character.dormant,
    async save(dormant) {
      await agent().saveSettings({ character: { dormant } })
      void agent().rescheduleCheckIn()
    },
    told: (on) =>
      on ? '已休眠：TA 不再参与任何自动活动，你随时能点进来聊天' : '已唤醒：TA 恢复参与朋友圈、打分、群聊等活动',
  })
}
