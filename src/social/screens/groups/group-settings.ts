import { html, render } from 'lit-html'
import { agent } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import { onFileChosen, readPicture } from '#src/ui/controls/files'
import { setSlider } from '#src/ui/controls/slider'
import { selectElement, writeAttribute, writeClass, writeText } from '#src/ui/elements'
import { createFormOverlay } from '#src/ui/overlays/form-overlay'
import { showToast } from '#src/ui/overlays/toast'
import { groupAvatarHtml } from '#src/ui/pictures/avatar'
import { openAvatarCrop } from './avatar-crop'
import {
  applyGroupBackground,
  changeGroupBackground,
  dimOf,
  type GroupBackground,
  readGroupBackground,
  removeGroupBackground,
  USUAL_DIM,
} from './background'
import { findGroup, memberHtml, membersOf } from './people'

/** Only the title waits for "保存"; pictures and looks take effect at once, also on the `page` beneath. */
export const createGroupSettings = (page: HTMLElement) => {
  const find = (part: string) => selectElement<HTMLInputElement>(`#gs-${part}`)!
  const title = find('title')
  const dim = find('dim')
  const modeButtons = [...find('mode').querySelectorAll('button')]
  let groupId = ''

  const showAvatar = () => render(groupAvatarHtml(findGroup(groupId)?.avatar), find('avatar'))

  const showBackground = (background = readGroupBackground(groupId)) => {
    for (const room of [page, find('preview')]) applyGroupBackground(room, background)
    setSlider(dim, dimOf(background))
    writeText('gs-dim-value', `${dim.value}%`)
    for (const button of modeButtons) {
      const on = button.value === (background.mode ?? 'auto')
      writeClass(button, 'on', on)
      writeAttribute(button, 'aria-pressed', String(on))
    }
  }

  const storeBackground = (changes: GroupBackground, failure = '保存失败') => {
    try {
      changeGroupBackground(groupId, changes)
    } catch {
      throw new Error(failure)
    } finally {
      showBackground()
    }
  }

  const saveAvatar = (avatar: string, done: string, failure: string) =>
    attempt(async () => {
      await agent().updateGroupChat(groupId, { avatar })
      showAvatar()
      showToast(done)
    }, failure)

  const onGroupBackgroundFile = (file: File) =>
    attempt(async () => {
      const chosenFor = groupId
      const img = await readPicture(file, { maxSide: 1280, quality: 0.82 })
      if (chosenFor !== groupId) return
      storeBackground({ img, dim: readGroupBackground(groupId).dim ?? USUAL_DIM }, '图片处理失败')
      showToast('聊天背景已更新')
    }, '图片处理失败')

  const form = createFormOverlay({
    id: 'ov-group-settings',
    saveButton: 'gs-save',
    read: () => title.value.trim(),
    async save() {
      try {
        await agent().updateGroupChat(groupId, { title: title.value })
        showToast('群设置已保存')
      } catch (error) {
        showToast((error as Error).message || '保存失败')
        return false
      }
    },
  })

  find('avatar-pick').addEventListener('click', () => find('avatar-file').click())
  onFileChosen(find('avatar-file'), (file) =>
    attempt(() => openAvatarCrop(file, (avatar) => saveAvatar(avatar, '群头像已更新', '设置失败')), '图片读取失败'),
  )
  find('avatar-reset').addEventListener('click', () => saveAvatar('', '群头像已恢复默认', '操作失败'))

  find('bg-pick').addEventListener('click', () => find('bg-file').click())
  onFileChosen(find('bg-file'), onGroupBackgroundFile)
  find('bg-reset').addEventListener('click', () => {
    removeGroupBackground(groupId)
    showBackground()
    showToast('这个群的聊天背景已还原')
  })
  dim.addEventListener('input', () => showBackground({ ...readGroupBackground(groupId), dim: dim.valueAsNumber }))
  dim.addEventListener('change', () => {
    if (readGroupBackground(groupId).img) void attempt(() => storeBackground({ dim: dim.valueAsNumber }), '保存失败')
  })
  for (const button of modeButtons) {
    const mode = button.value as GroupBackground['mode']
    button.addEventListener('click', () => attempt(() => storeBackground({ mode }), '保存失败'))
  }

  return (openGroupId: string): void => {
    const group = findGroup(openGroupId)
    if (!group) return
    groupId = openGroupId
    title.value = group.title
    showAvatar()
    showBackground()
    const rows = membersOf(group).map((role) => html`<div class="row gc-member">${memberHtml(role)}</div>`)
    render(rows, find('members'))
    form.open(groupId)
  }
}
