import { showToast } from '../overlays/toast'

/** A field cuts off what is pasted beyond its limit, and says nothing. */
export const tellOfCutPastes = (): void =>
  document.addEventListener('paste', ({ target, clipboardData }) => {
    const { maxLength = -1, value, selectionStart, selectionEnd } = target as HTMLTextAreaElement
    const pasted = clipboardData?.getData('text').replaceAll('\r', '') ?? ''
    if (maxLength < 0 || value.length - (selectionEnd - selectionStart) + pasted.length <= maxLength) return
    showToast(`这里最多 ${maxLength} 字，后面的没有放进来`)
  })
