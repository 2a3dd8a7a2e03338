import { DEFAULT_BG } from './home-marker-rules'

/** Words that stand between two others: few, and of the same sentence. */
const within = (most: number): string => `[^，。,.;；！!]{0,${most}}?`

const REMOVE = '去掉|移除|删掉|删除|拿掉|取消|清掉|清空'
const TOUCH = '动|换|改|变|碰'

/** Between a verb and the background that it is about: no other verb begins there, as in 别动布局把背景换成 G3. */
const ABOUT = '[^，。,.;；！!把只就换]{0,6}?'

/** 不要动背景, 别去掉背景, 别把背景换掉, 背景别动: it is to stay as it is. */
const LEFT_ALONE = new RegExp(
  [
    `(?:别|不要|不用)(?:${within(3)}(?:${TOUCH})|${REMOVE})${ABOUT}背景`,
    `(?:别|不要|不用)[把让给]${within(4)}背景${within(4)}(?:${TOUCH}|${REMOVE})`,
    `背景${within(4)}(?:别|不|不要|不用|不必)再?(?:${TOUCH}|${REMOVE})`,
  ].join('|'),
  'g',
)

const REMOVED = [
  new RegExp(`(?:${REMOVE}|不要)${ABOUT}背景`),
  new RegExp(`背景${within(8)}(?:恢复|换回|改回|还原)${within(4)}(?:默认|原来|原样|主题)`),
  new RegExp(`背景${within(4)}(?:去掉|不要了|删掉|移除)`),
]

const CODE = '([a-z])\\s*(\\d+)'
const NAMED = [
  new RegExp(`背景${within(10)}${CODE}`, 'i'),
  new RegExp(`${CODE}${within(8)}(?:当|作|做|换成|设为|设成)?${within(4)}背景`, 'i'),
]

/** What is left of an instruction without the places that forbid to touch the background. */
const wishIn = (instruction: string): string => instruction.replace(LEFT_ALONE, '')

/** Whether the background may change, must stay as it is, or is not spoken of. */
export const backgroundMention = (instruction: string): 'wanted' | 'forbidden' | 'none' => {
  if (!instruction.includes('背景')) return 'none'
  return wishIn(instruction).includes('背景') ? 'wanted' : 'forbidden'
}

/** The background that an instruction asks for: one of the codes, or the theme's own; null when it names none. */
export const backgroundFromText = (instruction: string, codes: readonly string[]): string | null => {
  const wish = wishIn(instruction)
  if (REMOVED.some((pattern) => pattern.test(wish))) return DEFAULT_BG
  const named = NAMED.map((pattern) => pattern.exec(wish)?.slice(1).join('').toUpperCase())
  return named.find((code) => code && codes.includes(code)) ?? null
}

/** What becomes of the background after a design that names a picture, the theme's own background or nothing. */
export const backgroundWish = (
  instruction: string,
  codes: readonly string[],
  designed: string | null,
): string | null => {
  const mention = backgroundMention(instruction)
  if (mention === 'forbidden') return null
  const asked = backgroundFromText(instruction, codes)
  return designed === DEFAULT_BG && mention === 'none' ? asked : (designed ?? asked)
}
