/*
 * Edits the user's name, picture, personality and background. The picture has no text field to
 * live in: it is held in `avatar`, which opening fills from the settings, a chosen file replaces,
 * and both the preview and `read` take up. Saving waits for a picture still in the making, then
 * stores the whole profile at once.
 */
import { render } from 'lit-html'
import { agent } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import { imageToJpegDataUrl, onFileChosen } from '#src/ui/controls/files'
import { selectElement } from '#src/ui/elements'
import { addMarkup } from '#src/ui/late-screen'
import { createFormOverlay } from '#src/ui/overlays/form-overlay'
import { showToast } from '#src/ui/overlays/toast'
import { pages } from '#src/ui/pages'
import { userPictureHtml } from '#src/ui/pictures/avatar'
import markup from './user-profile.html?raw'

/** Stands for a user who has not said their name. */
const NO_NAME = '你'

export const createUserProfileEditor = () => {
  addMarkup(markup)
  const find = <Part extends HTMLElement = HTMLInputElement>(part: string) =>
    selectElement<Part>(`#user-profile-${part}`)!
  const name = find('name')
  const personality = find<HTMLTextAreaElement>('personality')
  const background = find<HTMLTextAreaElement>('background')
  let avatar = ''
  /** The picture that is being made smaller. */
  let preparing: Promise<void> | undefined

  // A blank name is shown and saved as NO_NAME, so this form does not store an empty one.
  const called = () => name.value.trim() || NO_NAME
  const showFace = () => render(userPictureHtml({ avatar, name: called() }), find('avatar-preview'))

  const takePicture = (file: File) =>
    attempt(async () => {
      // If the conversion fails, the assignment is not reached and the former picture stays.
      avatar = await imageToJpegDataUrl(file)
      showFace()
    }, '头像处理失败')

  const read = () => ({
    name: called(),
    avatar,
    personality: personality.value.trim(),
    background: background.value.trim(),
  })
  const form = createFormOverlay({
    id: 'ov-user-profile',
    saveButton: 'user-profile-save',
    read,
    async save() {
      // Without this wait, a save right after choosing a file would store the old picture. When no
      // file was chosen, undefined passes straight through.
      await preparing
      await agent().saveSettings({ userProfile: read() })
      pages.refreshVemoHome()
      showToast('User 设定已保存')
    },
  })

  find('avatar-pick').addEventListener('click', () => find('avatar-file').click())
  onFileChosen(find('avatar-file'), (file) => {
    preparing = takePicture(file)
  })
  name.addEventListener('input', showFace)
  name.addEventListener('focus', () => {
    // Selecting it lets the first key typed replace the whole word.
    if (name.value === NO_NAME) name.select()
  })

  return () => {
    const { userProfile } = agent().getSettings()
    avatar = userProfile.avatar
    name.value = userProfile.name || NO_NAME
    personality.value = userProfile.personality
    background.value = userProfile.background
    showFace()
    form.open()
  }
}
