/**
 * Describes the part of the browser's speech recognizer that is used here and looks up its class,
 * taking the standard name before the prefixed one and answering undefined where neither exists.
 */
export interface WebRecognizer {
  lang: string
  interimResults: boolean
  continuous: boolean
  onresult: ((event: { results: SpeechRecognitionResultList }) => void) | null
  onerror: ((event: { error: string }) => void) | null
  onend: (() => void) | null
  start(): void
  stop(): void
  abort(): void
}

type RecognizerClass = new () => WebRecognizer
declare const SpeechRecognition: RecognizerClass | undefined
declare const webkitSpeechRecognition: RecognizerClass | undefined

/** The web view's own speech recognition, where it has one. */
export const webRecognizerClass = (): RecognizerClass | undefined => {
  // Reading an undeclared global throws a ReferenceError, while typeof answers 'undefined', so the
  // test has to come first.
  if (typeof SpeechRecognition !== 'undefined') return SpeechRecognition
  return typeof webkitSpeechRecognition === 'undefined' ? undefined : webkitSpeechRecognition
}
