import { parseModelJson } from '#src/runtime/basics/loose-json-rules'
import { recordOf } from '#src/runtime/basics/value-rules'

/**
 * Tool calls that services sometimes write into the text. DeepSeek's: <｜DSML｜invoke name="…">…</｜DSML｜invoke>,
 * and that of many small models: <tool_call>{"name":"…","arguments":{…}}</tool_call>.
 */
export interface DsmlCall {
  name: string
  /** A text where it is no sound JSON. */
  args: unknown
}

export interface DsmlParse {
  text: string
  calls: DsmlCall[]
  changed: boolean
}

const MARKUP = /<\/?[\s|｜]*DSML|<tool_call>\s*\{/i
const MARKUP_BEGINNING = /<\/?[\s|｜]*(?:D(?:SM?)?)?$/i
/** The shorter ones might begin a thought, and were held back already. */
const JSON_BEGINNING = /<tool_[a-z]*>?\s*$/
const TAG = /<(\/?)[\s|｜]*DSML[\s|｜]*(\w*)([^<>]*)>/gi
/** A reply that reaches its limit may end anywhere in a tag, even in the word DSML. */
const CUT_TAG =
  /<\/?(?:[\s|｜]*DSML[\s|｜]*\w*(?:\s+\w+=(?:"[^"<>]*"?|'[^'<>]*'?)?)*(?:\s+\w*$)?|[|｜]+(?:D(?:SM?)?)?$)/gi
const NAME = /\bname\s*=\s*(?:"([^"]*)"|'([^']*)')/i

/** Lets text pass until markup begins; all that follows stays back for the end of the round. */
export const createDsmlFilter = () => {
  let held = ''
  let inMarkup = false
  return {
    push(piece: string): string {
      held += piece
      if (inMarkup) return ''
      const markup = MARKUP.exec(held)
      inMarkup = markup !== null
      const end = (markup ?? MARKUP_BEGINNING.exec(held) ?? JSON_BEGINNING.exec(held))?.index ?? held.length
      const released = held.slice(0, end)
      held = held.slice(end)
      return released
    },
    flush(): string {
      const rest = held
      held = ''
      inMarkup = false
      return rest
    },
  }
}

interface Tag {
  kind: string
  closes: boolean
  name: string
  start: number
  end: number
}

const readTags = (text: string): Tag[] =>
  [...text.matchAll(TAG)].map((match) => {
    const name = NAME.exec(match[3] as string)
    return {
      kind: (match[2] as string).toLowerCase(),
      closes: match[1] === '/',
      name: name?.[1] ?? name?.[2] ?? '',
      start: match.index,
      end: match.index + match[0].length,
    }
  })

/** Where the block that begins at this tag ends; -1 when the tag opens no block. */
const blockEnd = (tags: Tag[], at: number): number => {
  const { kind, closes } = tags[at] as Tag
  if (closes || (kind !== 'invoke' && kind !== 'parameter')) return -1
  return tags.findIndex((tag, other) => other > at && tag.closes && tag.kind === kind)
}

const readArguments = (text: string, tags: Tag[]): Record<string, string> =>
  Object.fromEntries(
    tags.flatMap((tag, at) => {
      const end = tag.kind === 'parameter' && tag.name ? tags[blockEnd(tags, at)] : undefined
      return end ? [[tag.name, text.slice(tag.end, end.start).trim()]] : []
    }),
  )

const JSON_CALL = /<tool_call>\s*(\{[\s\S]*?)(?:<\/tool_call>|$)/g
const NAMES_TOOL = /"name"\s*:\s*"[^"]*"/

/** Whoever explains the notation writes it as code, or names a tool that nobody has. */
const takeJsonCalls = (text: string, offered: string[]): { text: string; calls: DsmlCall[] } => {
  if (!offered.length) return { text, calls: [] }
  const calls: DsmlCall[] = []
  const rest = text.replace(JSON_CALL, (block: string, json: string, at: number) => {
    const isCode = (text.slice(at + block.length).match(/`+/g) ?? []).length % 2 === 1
    const name = offered.find((tool) => json.includes(`"${tool}"`))
    if (isCode || (!name && NAMES_TOOL.test(json))) return block
    const call = parseModelJson(json)
    if (name) calls.push({ name, args: call ? (recordOf(call).arguments ?? {}) : json })
    return ''
  })
  return { text: rest.replace(JSON_BEGINNING, ''), calls }
}

/** `offered`: the names of the tools that the model has. */
export const parseDsmlCalls = (written: string, offered: string[] = []): DsmlParse => {
  const { text, calls } = takeJsonCalls(written, offered)
  const tags = readTags(text)
  let rest = ''
  let from = 0
  for (let at = 0; at < tags.length; at++) {
    const tag = tags[at] as Tag
    rest += text.slice(from, tag.start)
    const end = blockEnd(tags, at)
    if (end > 0) {
      if (tag.kind === 'invoke' && tag.name) {
        calls.push({ name: tag.name, args: readArguments(text, tags.slice(at + 1, end)) })
      }
      at = end
    }
    from = (tags[at] as Tag).end
  }
  // What follows a parameter that was never closed is meant for the tool, not for the user.
  const last = tags[tags.length - 1]
  if (last?.kind !== 'parameter' || last.closes) rest += text.slice(from)
  rest = rest.replace(CUT_TAG, '')
  if (last) rest = rest.replace(MARKUP_BEGINNING, '')
  return rest === written ? { text: rest, calls, changed: false } : { text: rest.trim(), calls, changed: true }
}
