import { copyToClipboard } from '#src/ui/controls/clipboard'
import { showToast } from '#src/ui/overlays/toast'

/** True when the text is on the clipboard; otherwise the user was told. */
export const copyText = async (text: string): Promise<boolean> => {
  if (!text) return false
  const copied = await copyToClipboard(text)
  if (!copied) showToast('复制失败，请长按消息复制')
  return copied
}
