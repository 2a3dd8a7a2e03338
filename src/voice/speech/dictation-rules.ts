/** Answers how a field reads with the newest text of one dictation. Only its own last words are replaced. */
export const createDictationWriter = () => {
  let own = ''
  let at = 0
  return (field: string, text: string, isFinal: boolean): string => {
    if (!text) return field
    const found = field.startsWith(own, at) ? at : field.lastIndexOf(own)
    const isStillThere = own !== '' && found >= 0
    // The user has corrected them: what is still being heard waits for its final form.
    if (own && !isStillThere && !isFinal) return field
    at = isStillThere ? found : field.length
    const after = isStillThere ? field.slice(at + own.length) : ''
    own = text
    return field.slice(0, at) + text + after
  }
}
