import type { PlatformName } from '#src/platform/types'

interface ChatTheme {
  label: string
  /** What shows around the page: behind the system's bars, and in the browser's own. */
  pageColor: string
  dark?: boolean
}

export const CHAT_THEMES = {
  chatblue: { label: '蓝白私语', pageColor: '#f2f4f7' },
  minimal: { label: '苹果白', pageColor: '#f5f5f7' },
  sky: { label: '星空蓝', pageColor: '#e9f1f9' },
  camellia: { label: '山茶粉', pageColor: '#fbeef2' },
  snow: { label: '雪境白', pageColor: '#fbfcfe' },
  dusk: { label: '暮星夜', pageColor: '#080f26', dark: true },
  imsg: { label: '信息黑', pageColor: '#000000', dark: true },
  imsgblack: { label: 'iMessage 黑', pageColor: '#0a0a0c', dark: true },
  wxios: { label: '微信白', pageColor: '#ffffff' },
  wxdark: { label: '微信黑', pageColor: '#111111', dark: true },
  imsgp: { label: '信息粉', pageColor: '#fff7f9' },
  mist: { label: '薄雾', pageColor: '#eef4f8' },
  mistdark: { label: '深海雾夜', pageColor: '#0a1620', dark: true },
  glassnight: { label: '雾夜玻璃', pageColor: '#080b10', dark: true },
  willow: { label: '柳岸青', pageColor: '#eef6ea' },
  silver: { label: '银白柔光', pageColor: '#f5f5f7' },
} satisfies Record<string, ChatTheme>

export type ChatThemeId = keyof typeof CHAT_THEMES

export const FLORAL_THEME: ChatTheme = { label: '花间来信 · 固定主题', pageColor: '#faf5ec' }

const IOS_THEMES = ['chatblue', 'minimal', 'imsgblack', 'silver', 'glassnight', 'camellia', 'wxdark']

/** An id that is not among the themes wears the colours of the sky. */
export const themeOf = (id: string): ChatTheme => CHAT_THEMES[id as ChatThemeId] ?? CHAT_THEMES.sky

/** What the page wears for a chat theme: silver differs from minimal in the chat only. */
export const pageThemeOf = (id: string): string => (id === 'silver' ? 'minimal' : id)

export const isOffered = (id: string, platform: PlatformName): boolean =>
  platform === 'ios' ? IOS_THEMES.includes(id) : id !== 'wxdark'
