import { selectElement } from '#src/ui/elements'
import { isNativeApp } from '#src/ui/web-view/platform'

export const inputElement = (): HTMLTextAreaElement => selectElement<HTMLTextAreaElement>('#input')!

/** At a desk, where no keyboard comes up over the chat. Nothing happens while something lies over the field. */
export const goOnTyping = (): void => {
  if (!isNativeApp() && matchMedia('(pointer: fine)').matches) inputElement().focus({ preventScroll: true })
}

/** As if it had been typed: the box takes its size, and the words are kept. */
export const writeInput = (text: string): void => {
  inputElement().value = text
  inputElement().dispatchEvent(new Event('input'))
}
