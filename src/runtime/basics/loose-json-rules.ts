/** Undefined for what is no JSON. */
export const parseJson = (text: string, revive?: (name: string, value: unknown) => unknown): unknown => {
  try {
    return JSON.parse(text, revive)
  } catch {
    return undefined
  }
}

/** What follows a text in JSON. */
const AFTER_TEXT = /\s*[,:\]}"]/y
/** The end of an object, or its next name: no sentence goes on like this. */
const AFTER_VALUE = /\s*(?:,\s*)?(?:\}|"[^"]*"\s*:)/y

const isAt = (text: string, at: number, sign: RegExp): boolean => {
  sign.lastIndex = at
  return sign.test(text)
}

/** Which quotation mark ends the text that begins there; -1 when that cannot be told. Those within it come in pairs. */
const endOfText = (text: string, start: number, isValue: boolean): number => {
  let isQuoting = false
  for (let at = start + 1; at < text.length; at += 1) {
    if (text[at] === '\\') at += 1
    else if (text[at] === '"') {
      if (isAt(text, at + 1, isQuoting && isValue ? AFTER_VALUE : AFTER_TEXT)) return isQuoting && !isValue ? -1 : at
      isQuoting = !isQuoting
    }
  }
  return -1
}

const escapeText = (text: string): string =>
  text.replace(/\\[\s\S]|["\n\r\t]/g, (sign) => (sign[1] ? sign : JSON.stringify(sign).slice(1, -1)))

const mendSigns = (between: string): string =>
  between.replace(/([:[,]\s*)\+(?=\d)/g, '$1').replace(/,(?=\s*[}\]])/g, '')

/** Plus signs, last commas, and line breaks or quotation marks within a text. Undefined when a text has no clear end. */
const mendSlips = (text: string): string | undefined => {
  let mended = ''
  let at = 0
  for (let start = text.indexOf('"'); start >= 0; start = text.indexOf('"', at)) {
    const between = text.slice(at, start)
    const end = endOfText(text, start, /:\s*$/.test(between))
    if (end < 0) return undefined
    mended += `${mendSigns(between)}"${escapeText(text.slice(start + 1, end))}"`
    at = end + 1
  }
  return mended + mendSigns(text.slice(at))
}

/** The JSON that a model wrote, also with the usual slips. Undefined for what is none, or was cut off. */
export const parseModelJson = (text: string): unknown => parseJson(text) ?? parseJson(mendSlips(text) ?? '')

const span = (text: string, open: string, close: string): string =>
  text.slice(text.indexOf(open), text.lastIndexOf(close) + 1)

export const withoutFence = (answer: string): string =>
  answer
    .trim()
    .replace(/^```(?:json)?\s*/i, '')
    .replace(/```$/, '')
    .trim()

/** The JSON in a model's answer, with a fence or a few words around it; null when there is none. */
export const parseLooseJson = (answer: string): unknown => {
  const text = withoutFence(answer)
  const found = [text, span(text, '[', ']'), span(text, '{', '}')]
    .map(parseModelJson)
    .find((value) => value !== undefined)
  // JSON in a JSON text.
  return typeof found === 'string' && found !== answer ? parseLooseJson(found) : (found ?? null)
}

/** The object from the first brace of an answer to its last; null when that is none. */
export const extractJsonObject = (answer: string): Record<string, unknown> | null =>
  (parseModelJson(span(answer, '{', '}')) as Record<string, unknown> | undefined) ?? null
