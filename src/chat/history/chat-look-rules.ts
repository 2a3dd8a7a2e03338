import type { PlatformName } from '#src/platform/types'

export interface ChatLook {
  /** Messages that were drawn with another key are drawn anew. */
  key: string
  isFloralChat: boolean
  isImsgFamily: boolean
  isImsgBlack: boolean
  isChatBlue: boolean
  isWeChatTheme: boolean
  isSilver: boolean
  isGlassNight: boolean
  /** Every sentence has a bubble of its own. */
  usesSentenceBubbles: boolean
  /** A long press offers what can be done with a message. */
  usesIosPressMenu: boolean
}

export interface WornTheme {
  platform: PlatformName
  /** The fixed paper home is on; it dresses the chat as well. */
  floral: boolean
  /** The page's theme: silver goes as minimal there. */
  theme: string
  chatTheme: string
}

/** How the chat theme has messages drawn. */
export const chatLookOf = ({ platform, floral, theme, chatTheme }: WornTheme): ChatLook => {
  const isWeChatTheme = !floral && (theme === 'wxios' || chatTheme === 'wxdark')
  const isSilver = !floral && chatTheme === 'silver'
  const isIosSentenceTheme = platform === 'ios' && ['silver', 'camellia', 'wxdark'].includes(chatTheme)
  return {
    key: floral ? 'floral' : chatTheme || theme,
    isFloralChat: floral,
    isImsgFamily: !floral && theme.startsWith('imsg'),
    isImsgBlack: !floral && theme === 'imsgblack',
    isChatBlue: !floral && theme === 'chatblue',
    isWeChatTheme,
    isSilver,
    isGlassNight: !floral && chatTheme === 'glassnight',
    usesSentenceBubbles:
      floral ||
      isIosSentenceTheme ||
      (!isSilver && (theme.startsWith('mist') || ['minimal', 'chatblue', 'glassnight'].includes(theme))),
    usesIosPressMenu: floral || (platform === 'ios' && !isWeChatTheme && !isSilver),
  }
}

export const unreadBackLabel = (count: number): string => (count > 99 ? '99+' : count > 0 ? String(count) : '')

const GROUP_MS = 300_000

interface Said {
  mine: boolean
  /** Not a number for what is no message. */
  at: number
}

/** Whether a message makes one block with the next. */
export const isGroupedWith = (one: Said, next: Said): boolean =>
  one.mine === next.mine && next.at >= one.at && next.at - one.at <= GROUP_MS
