/**
 * What is pasted takes the place of what the app has filled in: the first tap selects that, another one sets the cursor.
 * WebKit drops what is selected before the finger has gone.
 */
export const selectGiven = (field: HTMLInputElement | HTMLTextAreaElement, given: () => string): void => {
  let taps = 0
  const isMarked = () => field.selectionStart !== field.selectionEnd
  const select = () => field.value === given() && field.select()
  field.addEventListener('focus', () => {
    taps = 0
  })
  field.addEventListener('click', () => {
    // Whoever has marked a part with the mouse means that part.
    taps += isMarked() ? 2 : 1
    if (taps === 1) select()
  })
  // Phones offer to paste after a long press, which is no tap, and may leave one word selected.
  field.addEventListener('paste', () => {
    if (!taps || (taps === 1 && isMarked())) select()
  })
}
