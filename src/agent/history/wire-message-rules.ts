import type { CallMessage } from '../types'
import { modelMessageText, type ReadingStyle } from './message-text-rules'

interface TextPart {
  type: 'text'
  text: string
  /** Marks the end of a part of the prompt that the service may cache. */
  cache_control?: { type: 'ephemeral' }
}

export interface OpenAiMessage {
  role: 'system' | 'user' | 'assistant'
  content: string | (TextPart | { type: 'image_url'; image_url: { url: string } })[]
}

export interface AnthropicMessage {
  role: 'user' | 'assistant'
  content: string | (TextPart | { type: 'image'; source: { type: 'base64'; media_type: string; data: string } })[]
}

export const IMAGE_PLACEHOLDER_TEXT = '（此前发送过一张图片，现在看不到了）'

/** Stands between the sections of a system prompt, which are ordered by how rarely they change. */
export const CACHE_BREAK = '<<<VEMO_CACHE_BREAK>>>'

/** Text from people and models must not open sections of its own; what is left may spell the mark again. */
export const stripCacheBreak = (text: string): string =>
  text.includes(CACHE_BREAK) ? stripCacheBreak(text.split(CACHE_BREAK).join('')) : text

/** The prompt's sections, ready to be sent as cached parts. */
export const cacheSections = (prompt: string): string[] =>
  prompt
    .split(CACHE_BREAK)
    .map((section) => section.trim())
    .filter(Boolean)

/** The sections as text parts, with a cache mark on each but the last. */
export const cachedTextParts = (sections: string[]): TextPart[] =>
  sections.map((text, at) => ({
    type: 'text',
    text,
    ...(at < sections.length - 1 && { cache_control: { type: 'ephemeral' } }),
  }))

export const systemMessage = (prompt: string, cacheParts: boolean): OpenAiMessage => {
  const sections = cacheSections(prompt)
  const content = cacheParts && sections.length > 1 ? cachedTextParts(sections) : sections.join('\n\n')
  return { role: 'system', content }
}

/** How a call began stays in the chat. Told again later, it must not say that the call still goes on. */
const toldText = (message: CallMessage, newest: boolean, style: ReadingStyle): string => {
  const text = modelMessageText(message, style)
  return newest ? text : text.replace('正在听你说话。现在是语音通话中', '当时是语音通话')
}

const OWN_PICTURE: Pick<CallMessage, 'role' | 'content'> = {
  role: 'user',
  content: '（这是一条系统事件，不是用户说的话：你用工具发出了一张图片。它不在你眼前，别凭空说里面是什么。）',
}

/** Where a picture is no longer in sight, a note stands for it. */
const plainMessage = ({ role, image }: CallMessage, text: string) => {
  // As its own words, a role would write that note again where it should send the next picture.
  if (image && role === 'assistant' && !text) return OWN_PICTURE
  return { role, content: image ? `${text}\n${IMAGE_PLACEHOLDER_TEXT}`.trim() : text }
}

const textPart = (text: string): TextPart[] => (text ? [{ type: 'text', text }] : [])

export const toOpenAiMessage = (message: CallMessage, newest: boolean, style: ReadingStyle): OpenAiMessage => {
  const text = toldText(message, newest, style)
  if (!message.picture) return plainMessage(message, text)
  return {
    role: message.role,
    content: [...textPart(text), { type: 'image_url', image_url: { url: message.picture } }],
  }
}

const DATA_IMAGE = /^data:(image\/[\w.+-]+);base64,(.+)$/

export const toAnthropicMessage = (message: CallMessage, newest: boolean, style: ReadingStyle): AnthropicMessage => {
  const text = toldText(message, newest, style)
  const [, type, data] = message.picture?.match(DATA_IMAGE) ?? []
  if (!type || !data) return plainMessage(message, text)
  return {
    role: message.role,
    content: [{ type: 'image', source: { type: 'base64', media_type: type, data } }, ...textPart(text)],
  }
}
