/** Plain words that make the role call a tool, and what it says of the result. */
export interface Wish {
  message: RegExp
  tool: string
  /** `sent` is the message with the time stamp that the app puts before it. */
  args(message: string, sent: string): object
  done(result: string): string
}

export const valuesOf = (result: string, field: string) =>
  [...result.matchAll(new RegExp(`"${field}":\\s*"?([^",}]+)`, 'g'))].map(([, value]) => value)

const numberIn = (message: string, pattern: RegExp, usual: number) => Number(message.match(pattern)?.[1] ?? usual)

/** The toy, the locks, and what a role may see of the phone. "把抖音锁起来" needs no model: the app does that itself. */
export const PHONE_WISHES: Wish[] = [
  {
    message: /震动|振动|玩具|设备强度|控制设备/,
    tool: 'control_device',
    args: (message) => ({
      intensity: /停|关/.test(message) ? 0 : numberIn(message, /(\d+)(?!\d|\s*秒)/, 20),
      duration_seconds: numberIn(message, /(\d+)\s*秒/, 20),
    }),
    done: (result) => `调到 ${valuesOf(result, 'appliedIntensity')} 了。`,
  },
  {
    message: /别让我(?:再)?[刷玩看]/,
    tool: 'lock_apps',
    args: (message) => ({ appNames: [message.match(/别让我再?[刷玩看]([^了，。！!\s]+)/)?.[1] ?? '抖音'] }),
    done: () => '收走了，先做正事。',
  },
  {
    message: /别让我走|留住我/,
    tool: 'lock_conversation',
    args: (message) => ({ minutes: numberIn(message, /(\d+)\s*分/, 10), reason: '陪我把话说完' }),
    done: () => '那就哪儿也别去了。',
  },
  { message: /放我走/, tool: 'unlock_conversation', args: () => ({}), done: () => '去吧，记得回来。' },
  {
    message: /使用时长|屏幕时间|用了多久|电量/,
    tool: 'get_usage_stats',
    args: () => ({}),
    done: (result) =>
      `${valuesOf(result, 'appName')[0]}用了 ${valuesOf(result, 'minutes')[0]} 分钟，电还剩 ${valuesOf(result, 'percent')}%。`,
  },
  {
    message: /什么歌|在听什么/,
    tool: 'get_now_playing',
    args: () => ({}),
    done: (result) => valuesOf(result, 'title').map((title) => `是《${title}》呀。`)[0] ?? '你那边安安静静的。',
  },
  {
    message: /放(?:一?首|歌)|点歌|播放音乐/,
    tool: 'play_music',
    args: (message) => ({ query: message.match(/《(.+?)》/)?.[1] ?? '晚风', appName: '网易云音乐' }),
    done: (result) => (result.includes('session_verified') ? '放上了，一起听。' : '我只能帮你打开，你点一下播放。'),
  },
  {
    message: /谁在?找我|消息通知|新消息/,
    tool: 'read_messages',
    args: () => ({}),
    done: (result) => `找你的有：${valuesOf(result, 'title').join('、') || '只有我'}。`,
  },
]
