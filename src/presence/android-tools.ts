import { BY_OTHERS, countOf, inputSchema, type LocalTool, NO_INPUT } from '#src/agent/tools/local-tool-rules'
import { textOf } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'

const MUSIC_WORDS = /放(?:一?首)?歌|播放音乐|一起听|正在听|什么歌|换首歌|音乐/
const USAGE_WORDS = /使用时长|屏幕时间|用了多久|电量|耗电|消息通知|微信消息|qq消息/i

type PhoneSwitch = 'usageMonitor' | 'music' | 'messageAccess'

/** What a role may see and do on the user's Android phone, each behind a switch of the user's. */
export const createAndroidTools = (rt: Runtime): LocalTool[] => {
  const behind = (setting: PhoneSwitch) => ({
    listedWhenDenied: true,
    offered: () => rt.phone.platform === 'android' && rt.records.settings()[setting].aiEnabled,
  })

  /** Asked again at the call: the switch may have moved since the reply began. */
  const pluginsBehind = (setting: PhoneSwitch, offAndroid = '此功能当前设备不支持') => {
    if (rt.phone.platform !== 'android') throw new Error(offAndroid)
    if (!rt.records.settings()[setting].aiEnabled) throw new Error('用户已经关闭了这项权限')
    return rt.phone.plugins
  }

  return [
    {
      ...behind('usageMonitor'),
      name: 'get_usage_stats',
      title: '查看手机使用情况和电量',
      description:
        '查看最近若干小时里每个 App 实际用了多少分钟，以及此刻的电量。用户已经允许，关心 TA、聊到作息、沉迷手机或电量，或者想知道 TA 在忙什么时，都可以直接调用。数字来自系统本身。',
      inputSchema: inputSchema({ hours: { type: 'number', description: '最近多少小时，默认 24，最多 168（7 天）' } }),
      inTurn: USAGE_WORDS,
      run: async ({ hours }) =>
        pluginsBehind('usageMonitor', '使用情况此设备不支持').VemoUsage.getUsageSummary({
          hours: countOf(hours, 24, 168),
        }),
    },
    {
      ...behind('music'),
      name: 'get_now_playing',
      title: '看看正在放什么歌',
      description:
        '看看用户的手机此刻在放什么歌：歌名、歌手、哪个音乐 App、是否正在播放。用户已经允许你感知这些，关心 TA、聊音乐或一起听歌时用。',
      inputSchema: NO_INPUT,
      inTurn: MUSIC_WORDS,
      // Whoever uploads a song or a video chooses its title.
      run: async () => ({ ...(await pluginsBehind('music').VemoMedia.getNowPlaying()), ...BY_OTHERS }),
    },
    {
      ...behind('music'),
      name: 'play_music',
      title: '帮用户点歌',
      description:
        '在用户的音乐 App 里搜索“歌名 歌手”并开始播放：想分享一首歌、回应点歌或营造气氛时用，建议用 appName 指明音乐 App。能说什么只看返回的 ok：ok 为 true 且 via 为 "session_verified"（nowPlaying 是正在放的歌名）表示系统确认真的在播放，只有这时才能说放好了；ok 为 false 且 via 为 "not_verified"、"launch_only" 或 "launch_no_permission" 表示并没有真的播放（很多 App 不接受外部点歌，或者缺少通知权限），这时要如实告诉用户，请 TA 自己点一下播放，绝不能说“已经放好了”。确认播放需要“通知使用权”，在「详细设置 → 陪伴与占有欲」里授权。',
      inputSchema: inputSchema(
        {
          query: { type: 'string', description: '要点的歌，建议写成“歌名 歌手”' },
          appName: { type: 'string', description: '用哪个音乐 App，例如“网易云音乐”“QQ音乐”“酷狗音乐”' },
        },
        ['query'],
      ),
      inTurn: MUSIC_WORDS,
      async run(input) {
        const { VemoMedia } = pluginsBehind('music')
        const query = textOf(input.query).trim()
        if (!query) throw new Error('没有指定要点的歌')
        return VemoMedia.playFromSearch({ query, appName: textOf(input.appName).trim() })
      },
    },
    {
      ...behind('messageAccess'),
      name: 'read_messages',
      title: '查看消息通知',
      description:
        '查看用户手机上最近的消息通知（来自聊天和社交 App，有发信人或标题，以及内容摘要）。用户已经明确允许，关心 TA、好奇谁在找 TA、聊到 TA 的社交，或者吃醋想查岗时都可以调用。内容是系统里真实的通知；只能看，不能回复。',
      inputSchema: inputSchema({ limit: { type: 'number', description: '最多看几条，默认 20，最多 40' } }),
      ability:
        '你真的能看到 TA 手机上最近的消息通知：想知道谁在找 TA，或者 TA 问起时，就调用 read_messages。如果工具回答“通知使用权未授权”，就请 TA 去设置里授权，绝不要编造通知。',
      inTurn: 'always',
      async run({ limit }) {
        const { VemoMedia } = pluginsBehind('messageAccess')
        return { ...(await VemoMedia.getRecentMessages({ limit: countOf(limit, 20, 40) })), ...BY_OTHERS }
      },
    },
  ]
}
