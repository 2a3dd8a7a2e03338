import { selectElement, writeClass } from '../elements'

let hiding: ReturnType<typeof setTimeout> | undefined

export const hideToast = (): void => {
  const toast = selectElement('#home-toast')
  if (toast) writeClass(toast, 'show', false)
}

/** One line above the tab bar, for a moment. A second one takes its place. */
export const showToast = (text: string): void => {
  const toast = selectElement('#home-toast')
  if (!toast) return
  toast.textContent = text
  writeClass(toast, 'show', true)
  clearTimeout(hiding)
  hiding = setTimeout(hideToast, 2200)
}
