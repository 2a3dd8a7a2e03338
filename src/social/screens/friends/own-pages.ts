import { html, nothing } from 'lit-html'
import { messageOf } from '#src/runtime/basics/value-rules'
import type { SettingsPatch } from '#src/runtime/types'
import { copyToClipboard } from '#src/ui/controls/clipboard'
import { onFileChosen, readPicture } from '#src/ui/controls/files'
import { icon } from '#src/ui/icons/icon'
import { homeAvatarHtml } from '#src/ui/pictures/avatar'
import { socialLook } from '../../friends/screen-rules'
import { onSubmit, ownAvatar, ownName, textField } from './parts'
import type { View } from './view'

const PROFILE_NOTE = '昵称和头像保存在本机，也显示在你的朋友圈封面和消息上；公开 ID 是好友找到你的方式。'
const SHARED_NOTE = '保存后，昵称和头像会同步到服务器，别的用户也能看到。'

/** It stands outside what is drawn: the phone's picker hides the page, and the screen is drawn anew meanwhile. */
const pictureField = (root: HTMLElement, name: string, take: (file: File) => unknown) => {
  const field = Object.assign(document.createElement('input'), { type: 'file', accept: 'image/*', hidden: true, name })
  onFileChosen(field, take)
  return root.appendChild(field)
}

export const createProfilePage = (view: View, root: HTMLElement) => {
  const { client } = view
  let chosenAvatar = ''
  let note = ''
  const say = (text: string) => {
    note = text
    view.draw()
  }

  const picker = pictureField(root, 'avatar', async (file) => {
    try {
      chosenAvatar = await readPicture(file, { maxSide: 640, quality: 0.82 }, '无法读取图片')
      say('头像已选好，点「保存资料」生效')
    } catch (error) {
      say(messageOf(error) || '头像处理失败，换一张试试')
    }
  })

  const save = async (read: (name: string) => string) => {
    const { displayName = '', handle: oldHandle = '' } = client.state.me ?? {}
    const [nickname, handle] = [read('nickname'), read('handle')]
    const newName = nickname === displayName.trim() ? '' : nickname || '你'
    try {
      await view.save({
        userProfile: { ...(newName && { name: newName }), ...(chosenAvatar && { avatar: chosenAvatar }) },
      })
    } catch (error) {
      return say(messageOf(error) || '本机保存失败，请重试')
    }
    chosenAvatar = ''
    const publish = (displayName: string) =>
      client.saveServerProfile({ avatar: view.settings().userProfile.avatar, displayName })
    // Who has no nickname there goes by the public ID.
    const shownName = newName || nickname || oldHandle
    const synced = await publish(shownName)
    say(synced ? '资料已保存' : client.state.notice || '已保存在本机，但同步服务器失败，请稍后再试')
    if (!handle || handle === client.state.me?.handle) return
    if (!(await client.setHandle(handle)) || !synced) return
    if (shownName !== oldHandle || (await publish(handle))) say('资料已保存，公开 ID 已更新')
  }

  const template = () => {
    const { me, busy } = client.state
    const handleLabel = '公开 ID（3-24 位字母、数字或下划线）'
    return html`
      <div class="social-portrait">
        ${chosenAvatar ? homeAvatarHtml(chosenAvatar, ownName(view)) : ownAvatar(view)}
        <div>
          <p class="say cut">${ownName(view)}</p>
          <button class="chip" @click=${() => picker.click()}>${icon('camera')}更换头像</button>
        </div>
      </div>
      <form class="social-form" @submit=${onSubmit(view, save)}>
        <label class="field">
          <span class="label">昵称</span>
          ${textField(view, { name: 'nickname', label: '昵称', max: 30, placeholder: '你', value: me?.displayName })}
        </label>
        <label class="field">
          <span class="label">${handleLabel}</span>
          ${textField(view, { name: 'handle', label: handleLabel, max: 24, value: me?.handle })}
        </label>
        <p class="help">${SHARED_NOTE}</p>
        <button class="button wide" ?disabled=${busy}>保存资料</button>
        <p class=${note ? 'told' : 'help'} role="status">${note || PROFILE_NOTE}</p>
      </form>
    `
  }

  return {
    template,
    /** A chosen picture waits for its save, and so does the word about it. */
    forgetNote() {
      if (!chosenAvatar) note = ''
    },
  }
}

export const createIdPage = (view: View, root: HTMLElement, look: () => ReturnType<typeof socialLook>) => {
  const copy = async (text = '') => view.tell((await copyToClipboard(text)) ? '已复制' : '长按 ID 或邀请码即可复制')

  const saveLook = (patch: SettingsPatch, done = '') =>
    view.save(patch).then(
      () => view.tell(done),
      (error) => view.tell(messageOf(error) || '背景保存失败，请重试'),
    )

  const pickSocialBackground = async (file: File) => {
    try {
      const socialBackground = await readPicture(file, { maxSide: 1280, quality: 0.8 })
      if (!socialLook({ socialBackground }).background) throw new Error('图片太大了，换一张试试')
      await saveLook({ socialBackground }, '背景换好了')
    } catch (error) {
      view.tell(messageOf(error) || '背景处理失败，换一张试试')
    }
  }
  const picker = pictureField(root, 'background', pickSocialBackground)

  const toneButton = (tone: 'dark' | 'light', label: string) => html`
    <button
      class=${look().tone === tone ? 'on' : ''}
      aria-pressed=${look().tone === tone}
      @click=${() => saveLook({ socialGlassTone: tone })}
    >${label}</button>
  `
  const clear = () => saveLook({ socialBackground: '' }, '已恢复默认背景')

  return () => {
    const { me } = view.client.state
    const { background } = look()
    return html`
      <div class="card social-id">
        <div class="row">
          <span class="text"><span class="note">我的公开 ID</span><b class="say">${me?.handle}</b></span>
          <button class="button slim" @click=${() => copy(me?.handle)}>复制 ID</button>
        </div>
        <div class="row">
          <span class="text"><span class="note">邀请码</span><b class="social-code">${me?.inviteCode}</b></span>
          <button class="button slim quiet" @click=${() => copy(me?.inviteCode)}>复制邀请码</button>
        </div>
      </div>
      <p class="help">把 ID 或邀请码发给好友，对方在「好友」页粘贴即可向你发申请。</p>

      <h2 class="section">页面背景</h2>
      <div class="card social-look">
        <span class="social-preview" aria-hidden="true"><i></i><i></i><i></i></span>
        <div>
          <p class="note">好友、群聊和私聊页都用这张图做底，卡片和气泡是半透明玻璃。图片只存在本机。</p>
          <p class="social-chips">
            <button class="chip" @click=${() => picker.click()}>${background ? '换一张' : '选图片'}</button>
            ${background ? html`<button class="chip" @click=${clear}>恢复默认</button>` : nothing}
          </p>
          ${background ? html`<div class="segment">${toneButton('dark', '深色玻璃')}${toneButton('light', '浅色玻璃')}</div>` : nothing}
        </div>
      </div>
    `
  }
}
