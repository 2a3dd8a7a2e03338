import { selectElement } from '#src/ui/elements'

export const inputElement = (): HTMLTextAreaElement => selectElement<HTMLTextAreaElement>('#input')!

/** As if it had been typed: the box takes its size, and the words are kept. */
export const writeInput = (text: string): void => {
  inputElement().value = text
  inputElement().dispatchEvent(new Event('input'))
}
