import { GIVEN_PERSONA } from '#src/runtime/role/role-rules'
import type { Character, DialogueLanguage, Settings, SettingsPatch } from '#src/runtime/types'
import { agent } from '#src/ui/agent'
import { createFieldKeeper } from '#src/ui/controls/field-keeper'
import { selectGiven } from '#src/ui/controls/given-text'
import { selectElement, writeText } from '#src/ui/elements'
import { addMarkup } from '#src/ui/late-screen'
import { ask, dialogs } from '#src/ui/overlays/dialog'
import { askToLeave } from '#src/ui/overlays/form-overlay'
import { hideOverlay, isOverlayShown, onOverlaysChanged, showOverlay } from '#src/ui/overlays/overlays'
import { showToast } from '#src/ui/overlays/toast'
import { avatarOf, homeAvatarHtml, userPictureHtml } from '#src/ui/pictures/avatar'
import { isSameHost } from '../../address-rules'
import { createAvatarField } from './avatar-field'
import { createInnerState } from './inner-state'
import markup from './role-config.html?raw'
import { refreshRole } from './role-refresh'
import { guardedRoleSave } from './role-save'
import { createProviderForm } from './services/provider-form'
import { createServerForm } from './services/server-form'
import './role-config.css'

const OVERLAY = 'ov-agent-config'

/** Stands for a user who has not said their name. */
const NO_NAME = '你'

const called = ({ name }: Character): string => name.trim() || '这个未命名角色'

export interface RoleConfig {
  /** Shows the active role's form. */
  open(part?: 'model', left?: () => unknown): void
}

export const createRoleConfig = (): RoleConfig => {
  addMarkup(markup)
  const find = <Part extends HTMLElement = HTMLInputElement>(id: string) => selectElement<Part>(`#${id}`)!
  const avatar = createAvatarField('cfg-avatar', '保存后恢复 vemo 默认头像', (picture) =>
    homeAvatarHtml(avatarOf({ avatar: picture, name: name.value }), name.value),
  )
  const userAvatar = createAvatarField('cfg-user-avatar', '保存后聊天里显示默认头像，不用头像图片', (avatar) =>
    userPictureHtml({ ...agent().getSettings().userProfile, avatar }),
  )
  const provider = createProviderForm()
  const servers = createServerForm()
  const name = find('cfg-agent-name')
  const userName = find('cfg-user-name')
  const language = find<HTMLSelectElement>('cfg-dialogue-language')
  const prompt = find<HTMLTextAreaElement>('cfg-agent-prompt')
  const apiKey = find('cfg-api-key')
  const innerState = createInnerState()
  const saveButton = find<HTMLButtonElement>('agent-config-save')
  const unsaved = createFieldKeeper(find(OVERLAY))

  /** The role that the form was filled from: another one may become active while it is open. */
  let roleId = ''
  let unchanged = ''
  /** Hears once that the form was left, unless it has been saved. */
  let left: (() => unknown) | undefined

  const read = (): SettingsPatch => ({
    character: {
      name: name.value.trim(),
      userName: userName.value.trim() || NO_NAME,
      avatar: avatar.value(),
      userAvatar: userAvatar.value(),
      dialogueLanguage: language.value as DialogueLanguage,
      prompt: prompt.value.trim(),
      ...innerState.read(),
    },
    provider: provider.read(),
    ...servers.read(),
  })

  const suitInnerState = () => innerState.suit(roleId, { name: name.value, prompt: prompt.value })

  const fillRoleConfig = (settings: Settings) => {
    const { activeProfileId, character } = settings
    roleId = activeProfileId
    name.value = character.name
    avatar.fill(character.avatar)
    userAvatar.fill(character.userAvatar)
    writeText(
      'cfg-profile-scope',
      `正在单独编辑「${called(character)}」。修改名字或 API 不会新建角色；若要一个没有旧对话和旧记忆的新角色，请从“名册 → 添加角色”进入。`,
    )
    userName.value = character.userName === NO_NAME ? '' : character.userName
    language.value = character.dialogueLanguage || 'auto'
    prompt.value = character.prompt
    innerState.fill(character)
    suitInnerState()
    provider.fill(settings.provider)
    servers.fill(settings)
    unchanged = JSON.stringify(read())
  }

  /** The form belongs to its role alone: when another one is active, that stays as it is. */
  const returnToRole = async (): Promise<boolean> => {
    const { activeProfileId, profiles, character } = agent().getSettings()
    if (activeProfileId === roleId) return true
    const role = profiles.find(({ id }) => id === roleId)
    const now = `当前角色已经换成「${called(character)}」`
    if (!role) {
      await ask({ title: '没有保存', note: `${now}，正在填写的这个角色已经不在名册里了。`, yes: '知道了' })
      return false
    }
    const note = `${now}，这里填写的是「${called(role.character)}」，所以还没有保存。`
    if (!(await ask({ title: '角色换了', note, yes: '切回并保存', no: '继续编辑' }))) return false
    await agent().switchProfile(roleId)
    return true
  }

  const mayReplaceService = async (): Promise<boolean> => {
    const before = agent().getSettings().provider
    const { baseUrl, apiKey } = provider.read()
    if (apiKey || !before.apiKey || isSameHost(baseUrl, before.baseUrl)) return true
    return dialogs.confirm('换了服务，还没有填它的 Key。原来的地址和 Key 会被换掉，继续吗？')
  }

  /** Nothing waits here any more. */
  const close = () => {
    unsaved.drop()
    hideOverlay(OVERLAY)
  }

  saveButton.addEventListener('click', async () => {
    if (!servers.check() || !(await returnToRole()) || !(await mayReplaceService())) return
    await guardedRoleSave({
      button: saveButton,
      async save() {
        await agent().saveSettings(read())
        left = undefined
        // The role is saved; a slow server need not keep its form open.
        servers.apply().catch((error) => console.warn('[server-push]', error))
      },
      refresh: refreshRole,
      close,
    })
  })

  find('agent-config-cancel').addEventListener('click', async (event) => {
    event.preventDefault()
    if (JSON.stringify(read()) !== unchanged && !(await askToLeave())) return
    close()
    left?.()
    left = undefined
  })
  for (const field of [name, prompt]) field.addEventListener('change', suitInnerState)
  selectGiven(prompt, () => GIVEN_PERSONA)
  // The words that decide may have been mended on a page above.
  onOverlaysChanged(() => isOverlayShown(OVERLAY) && suitInnerState())

  return {
    open(part, whenLeft) {
      left = whenLeft
      fillRoleConfig(agent().getSettings())
      showOverlay(OVERLAY)
      if (unsaved.begin(roleId, 'role')) {
        suitInnerState()
        provider.suitRestored()
        if (!apiKey.value) showToast('上次没保存的内容还在。API Key 和头像没有暂存，要重新填')
      }
      if (part) find(`cfg-${part}-part`).scrollIntoView()
    },
  }
}
