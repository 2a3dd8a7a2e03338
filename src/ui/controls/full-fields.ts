import { showToast } from '../overlays/toast'

const tell = ({ maxLength }: HTMLTextAreaElement): void => showToast(`这里最多 ${maxLength} 字，后面的没有放进来`)

/** A field cuts off what goes beyond its limit, however it comes in, and says nothing. */
export const tellOfFullFields = (): void => {
  document.addEventListener('beforeinput', ({ target, data, isComposing }) => {
    const field = target as HTMLTextAreaElement
    if (!data || isComposing || !(field.maxLength >= 0)) return
    const kept = field.value.length - (field.selectionEnd - field.selectionStart)
    if (kept + data.replace(/\r/g, '').length > field.maxLength) tell(field)
  })
  // What an input method is still offered may be longer than what comes of it.
  document.addEventListener('compositionend', ({ target, data }) => {
    const field = target as HTMLTextAreaElement
    const { value, maxLength, selectionEnd } = field
    const isFull = maxLength >= 0 && value.length >= maxLength
    if (isFull && !value.slice(0, selectionEnd).endsWith(data)) tell(field)
  })
}
