import { showToast } from '../../../ui/toast'

/** For web views that keep the clipboard from pages. */
const copyBySelection = (text: string): boolean => {
  const field = document.createElement('textarea')
  field.value = text
  field.readOnly = true
  field.style.cssText = 'position:fixed;top:0;opacity:0'
  document.body.append(field)
  field.select()
  const copied = document.execCommand('copy')
  field.remove()
  return copied
}

/** True when the text is on the clipboard; otherwise the user was told. */
export const copyText = async (text: string): Promise<boolean> => {
  if (!text) return false
  const copied = await Promise.resolve(navigator.clipboard?.writeText(text).then(() => true))
    .catch(() => false)
    .then((done) => done || copyBySelection(text))
  if (!copied) showToast('复制失败，请长按消息复制')
  return copied
}
