/** Whatever takes the focus from a field takes the rest of a sentence with it. */

const WITHOUT_WORDS = ['checkbox', 'radio', 'range', 'file', 'color']
const REST_MS = 1000
/** Whoever looks for a character among an input method's candidates. Some keyboards leave the last word open for ever. */
const CHOICE_MS = 5000

let writtenAt = -CHOICE_MS
let isChoosing = false

const focusedField = (): HTMLInputElement | undefined => {
  const field = document.activeElement as HTMLInputElement | null
  return field?.matches('input, textarea') && !WITHOUT_WORDS.includes(field.type) ? field : undefined
}

/** On a phone, its keyboard is open. */
export const isInField = (): boolean => focusedField() !== undefined

/** Words stand in the field that the user is in. */
export const isWriting = (): boolean => !!focusedField()?.value

/** Resolves once no more words come. */
export const whenWritingRests = async (): Promise<void> => {
  while (isInField() && performance.now() - writtenAt < (isChoosing ? CHOICE_MS : REST_MS))
    await new Promise((resolve) => setTimeout(resolve, 100))
}

export const startWriting = (): void => {
  document.addEventListener('input', (event) => {
    writtenAt = performance.now()
    isChoosing = (event as InputEvent).isComposing
  })
  document.addEventListener('compositionend', () => {
    isChoosing = false
  })
}
