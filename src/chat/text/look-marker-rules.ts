import { monthDayText } from '#src/agent/history/message-text-rules'
import type { ChatMessage } from '#src/agent/types'
import { cutText, oneLine } from '#src/runtime/basics/text-rules'

/** A picture that a role may choose as the background of its chat or as its own face. */
export interface LookImage {
  /** "C1" to "C30" from the chat, "G1" to "G60" from the role's gallery. */
  code: string
  source: 'chat' | 'gallery'
  /** A stored media path or a data URL. */
  image: string
  note: string
  createdAt: number
  messageId?: string
  /** Of the gallery's entry. */
  id?: string
}

export interface GalleryImage {
  id?: string
  image?: string
  note?: string
  addedAt?: number
}

const MOST_FROM_CHAT = 30
const MOST_FROM_GALLERY = 60
export const LOOK_NOTE_MAX = 40

export const lookNoteOf = (text = ''): string => cutText(oneLine(text), LOOK_NOTE_MAX)

/** The user's newest pictures, the oldest of them first, then the gallery in its order. */
export const listLookImages = ({
  messages,
  gallery,
}: {
  messages: ChatMessage[]
  gallery: GalleryImage[]
}): LookImage[] => {
  const fromChat = messages
    .filter(({ role, event, image }) => role === 'user' && !event && image)
    .sort((one, other) => (one.createdAt || 0) - (other.createdAt || 0))
    .slice(-MOST_FROM_CHAT)
    .map(
      ({ id, image, content, createdAt }, at): LookImage => ({
        code: `C${at + 1}`,
        source: 'chat',
        image: image!,
        note: lookNoteOf(content),
        createdAt: createdAt || 0,
        messageId: id,
      }),
    )
  const fromGallery = gallery
    .filter(({ image }) => image)
    .slice(0, MOST_FROM_GALLERY)
    .map(
      ({ id = '', image, note, addedAt = 0 }, at): LookImage => ({
        code: `G${at + 1}`,
        source: 'gallery',
        image: image!,
        note: lookNoteOf(note),
        createdAt: addedAt,
        id,
      }),
    )
  return [...fromChat, ...fromGallery]
}

const LOOK_MARKER_RE = /\[\[ *set_(bg|avatar) *[:：] *([a-z]) *(\d+) *\]\]/gi

export interface LookMarker {
  kind: 'bg' | 'avatar'
  code: string
}

/** What a role wrote to change its look, in order. */
export const parseLookMarkers = (text: string): LookMarker[] =>
  [...text.matchAll(LOOK_MARKER_RE)].map(([, kind, letter, number]) => ({
    kind: kind!.toLowerCase() as LookMarker['kind'],
    code: `${letter}${number}`.toUpperCase(),
  }))

export const hasLookMarkers = (text: string): boolean => /\[\[ *set_(?:bg|avatar)/i.test(text)

export const findLookImage = (list: LookImage[], code: string): LookImage | null =>
  list.find((image) => image.code === code.replace(/\s/g, '').toUpperCase()) ?? null

/** The beginning of a marker, at the end of a text that is still being written. */
const UNFINISHED = /^\[{1,2} *(?:s(?:e(?:t(?:_[a-z]*)?)?)?)?(?: *[:：][^\]\n]*)?\]?$/i

const dropUnfinished = (text: string): string => {
  const last = text.lastIndexOf('[')
  const open = text[last - 1] === '[' ? last - 1 : last
  return open >= 0 && UNFINISHED.test(text.slice(open)) ? text.slice(0, open).trimEnd() : text
}

/** Closes the gaps where markers stood, each of them a NUL by now. All else stays as it was written. */
export const closeGaps = (text: string): string =>
  text.includes('\0')
    ? text
        .replace(/ ?\0+ ?/g, '\0')
        .replace(/(\n\n)\0\n*|(^|\n)\0\n?|\0(?=\n)/g, '$1$2')
        .replace(/\0/g, ' ')
        .trim()
    : text

/** The text without markers. `partial`: also hides one that is still being streamed. */
export const stripLookMarkers = (text: string, { partial = false } = {}): string => {
  const shown = closeGaps(text.replace(LOOK_MARKER_RE, '\0'))
  return partial ? dropUnfinished(shown) : shown
}

const RULES = [
  '【换聊天背景和头像】',
  '你可以自己决定换掉这个聊天的背景，或者换掉你自己的头像，用的是【可用图片】里的图。',
  '想换的时候，在回复的任意位置写 [[set_bg:编号]] 换背景，写 [[set_avatar:编号]] 换头像，例如 [[set_bg:G2]]。',
  '换图由 App 完成，标记会被藏起来，用户只会看到一行小字说背景或头像换了；所以回复要读起来自然，可以提到这件事，也可以不提，但不要解释标记。',
  '什么时候换、换哪一张完全由你：一种心情、一个纪念日、一次逗弄、一张像你们俩的图。但不要每条消息都换，用户没兴趣时也不要换个不停。',
  '只有列表里的编号有效；列表为空就是现在没有图可用。标记只能用在文字聊天里，打电话时不要写。',
]

export const lookRulesPrompt = (): string => RULES.join('\n')

const imageLine = ({ code, source, note, createdAt }: LookImage, userName: string): string => {
  const day = monthDayText(createdAt)
  if (source === 'chat') {
    const written = note && `（同一条消息里写着：「${note}」）`
    return `${code}：${userName}${day && `在${day}`}发给你的图片${written}`
  }
  return `${code}：${userName}放进你图库的图片${note && `（${userName}的备注：「${note}」）`}${day && `，${day}上传`}`
}

/** The pictures that a role may choose from, and what it wears now. */
export const lookImagesPrompt = ({
  list,
  selfBg,
  selfAvatar,
  userName = 'TA',
}: {
  list: LookImage[]
  selfBg?: { code?: string } | null
  selfAvatar?: { code?: string } | null
  userName?: string
}): string => {
  const images = list.length ? `\n${list.map((image) => imageLine(image, userName)).join('\n')}` : '（暂时没有）'
  const background = selfBg?.code
    ? `现在的聊天背景是你自己设的 ${selfBg.code}`
    : '现在的聊天背景是主题默认背景（你还没换过，或 TA 已恢复）'
  const avatar = selfAvatar?.code ? `你现在的头像是你自己换的 ${selfAvatar.code}` : '你现在用的是原来的头像'
  return `【可用图片】${images}\n${background}；${avatar}。`
}
