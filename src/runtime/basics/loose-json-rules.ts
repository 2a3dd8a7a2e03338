/** Undefined for what is no JSON. */
export const parseJson = (text: string, revive?: (name: string, value: unknown) => unknown): unknown => {
  try {
    return JSON.parse(text, revive)
  } catch {
    return undefined
  }
}

/** A text, up to a quotation mark that ends it; what a comma or a number must not have. */
const SLIPS = /"((?:\\[\s\S]|[^"\\]|"(?!\s*(?:[,:}\]]|$)))*)"|,(?=\s*[}\]])|\+(?=\d)/g

/** What models get wrong in JSON: line breaks and quotation marks within a text, a last comma, a plus sign. */
export const mendJson = (text: string): string =>
  parseJson(text) !== undefined
    ? text
    : text.replace(SLIPS, (_, inner?: string) =>
        inner === undefined
          ? ''
          : `"${inner.replace(/\\[\s\S]|["\n\r\t]/g, (sign) => (sign[1] ? sign : JSON.stringify(sign).slice(1, -1)))}"`,
      )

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
    .map((part) => parseJson(mendJson(part)))
    .find((value) => value !== undefined)
  // JSON in a JSON text.
  return typeof found === 'string' && found !== answer ? parseLooseJson(found) : (found ?? null)
}

/** The object from the first brace of an answer to its last; null when that is none. */
export const extractJsonObject = (answer: string): Record<string, unknown> | null =>
  (parseJson(mendJson(span(answer, '{', '}'))) as Record<string, unknown> | undefined) ?? null
