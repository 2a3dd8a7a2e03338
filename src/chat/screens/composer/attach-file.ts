import { agent } from '#src/ui/agent'
import { onFileChosen, readPicture } from '#src/ui/controls/files'
import { selectElement } from '#src/ui/elements'
import { showToast } from '#src/ui/overlays/toast'
import { isAndroid } from '#src/ui/web-view/platform'
import { chatState } from '../chat-state'
import { inputElement, writeInput } from './input'
import { choosePicture } from './unsent'

/** Below what was typed. */
const addToMessage = (text: string): void => writeInput([inputElement().value, text].filter(Boolean).join('\n\n'))

/** Whoever taps the field to ask about the document would write into the middle of it. */
const goOnBelow = (): void => {
  const input = inputElement()
  const toEnd = () => input.setSelectionRange(input.value.length, input.value.length)
  input.addEventListener('click', toEnd, { once: true })
  input.scrollTop = input.scrollHeight
}

let fileReadGeneration = 0

/** The text of a document goes into the message before it is sent, if nothing else has happened there meanwhile. */
const attachText = async (file: File): Promise<void> => {
  fileReadGeneration += 1
  const place = () =>
    [
      fileReadGeneration,
      agent().getSettings().activeProfileId,
      chatState.openConversationId,
      inputElement().value,
    ].join()
  const before = place()
  showToast(`正在读取「${file.name}」正文…`)
  try {
    const { readChatFile } = await import('../files/read-chat-file')
    const text = await readChatFile(file)
    if (place() !== before) {
      showToast('输入或对话已改变，请在目标对话重新选择文件。')
      return
    }
    addToMessage(`${text}\n`)
    goOnBelow()
    showToast(`已读取「${file.name}」正文，点击发送后 TA 就能阅读。`)
  } catch (error) {
    showToast((error as Error).message || '文件读取失败，请检查格式。')
  }
}

const attachFile = async (file: File): Promise<void> => {
  if (file.type.startsWith('image/')) {
    const image = await readPicture(file, { maxSide: 1280, quality: 0.82, legible: true }).catch(() => '')
    if (image) choosePicture(image)
    else showToast('图片读取失败')
  } else if (isAndroid()) {
    await attachText(file)
  } else {
    showToast(`已选择文件：${file.name}（当前会随消息作为文件提示发送）`)
    addToMessage(`[文件] ${file.name}\n`)
    goOnBelow()
  }
}

export const pickImage = (): void => pick('image/*')
export const pickDocument = (): void =>
  pick(isAndroid() ? '.txt,.md,.csv,.json,.pdf,.doc,.docx' : '.txt,.md,.pdf,.doc,.docx')

const pick = (accept: string): void => {
  const files = selectElement<HTMLInputElement>('#file-input')!
  files.accept = accept
  files.click()
}

export const startAttachFile = (): void => {
  onFileChosen(selectElement<HTMLInputElement>('#file-input')!, attachFile)
  selectElement('#att-rm')!.addEventListener('click', () => choosePicture(''))
}
