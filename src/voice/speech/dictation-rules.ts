/** Answers how a field reads with the newest text of one dictation. Only its own last words are replaced. */
export const createDictationWriter = () => {
  let own = ''
  let at = 0
  /** A browser's recogniser goes on after a final text, and repeats it in front of every later one. */
  let lastFinal = ''
  let takenOver = ''
  return (field: string, text: string, isFinal: boolean): string => {
    if (!text) return field
    const found = field.startsWith(own, at) ? at : field.lastIndexOf(own)
    const isStillThere = own !== '' && found >= 0
    if (own && !isStillThere) {
      // The user has corrected them: what is still being heard waits for its final form.
      if (!isFinal) return field
      takenOver = lastFinal
    }
    if (isFinal) lastFinal = text
    at = isStillThere ? found : field.length
    const after = isStillThere ? field.slice(at + own.length) : ''
    own = text.startsWith(takenOver) ? text.slice(takenOver.length) : text
    return field.slice(0, at) + own + after
  }
}
