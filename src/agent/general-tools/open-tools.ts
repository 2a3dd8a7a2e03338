import { withoutFiles } from '#src/chat/text/file-text-rules'
import { textOf } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'
import { inputSchema, type LocalTool, REFUSED } from '../tools/local-tool-rules'
import { orRequest } from '../tools/request-rules'
import { linkQuestion } from '../tools/tool-question-rules'
import type { ChatMessage } from '../types'

const OPEN_WORDS =
  /[打点]开|[开进登切]一?下|启动|调出|点[进这]|访问|\w\.(?:com|cn|net|org)\b|[去上进].{1,6}(?:看看|瞧瞧|搜|查)|跳[转到]|链接|网[页址站]|https?:|抖音|小红书|浏览器|open/i

/** Addresses that run a script or read the phone's files; a reply may have been steered by outside text. */
const DANGEROUS_LINK = /^(?:javascript|vbscript|data|blob|file|content):/i

/** Browsers pass over blanks and control characters inside a scheme. */
const isDangerous = (url: string) => DANGEROUS_LINK.test(url.replace(/[^!-~]/g, ''))

/** Whether the address stands there to its end, but for the punctuation of a sentence. */
const isWrittenIn = (words: string, url: string): boolean =>
  words
    .split(url)
    .slice(1)
    .some((rest) => /^[.,;:!?)\]>'"]*(?![!-~])/.test(rest))

const CANNOT_OPEN = '这个链接系统打不开，请让用户手动复制到对应 App 里'

export const createOpenAppTool = (rt: Runtime): LocalTool => ({
  name: 'open_app',
  title: '打开/切换 App',
  description:
    '打开或切换到用户手机上的某个 App，就像用户自己在桌面上点开它一样。它只能启动 App，不能锁定、拦截或监视。只有安卓版有这个能力，网页版没有。',
  inputSchema: inputSchema(
    {
      appName: {
        type: 'string',
        description: 'App 的名字，例如“微信”“网易云音乐”；不必完全一致，会在已安装的应用里模糊查找',
      },
    },
    ['appName'],
  ),
  inTurn: orRequest(OPEN_WORDS),
  offered: () => rt.phone.platform === 'android',
  async run(input) {
    if (rt.phone.platform !== 'android') throw new Error('打开 App 此设备不支持')
    const wanted = textOf(input.appName).trim()
    if (!wanted) throw new Error('没有指定要打开的 App')
    const { appName, packageName } = await rt.phone.plugins.VemoAppLauncher.openApp({ appName: wanted })
    return { ok: true, opened: appName || wanted, packageName: packageName || '' }
  },
})

export const createOpenLinkTool = (rt: Runtime): LocalTool => ({
  name: 'open_link',
  title: '打开链接',
  description:
    '在用户的手机上打开一个链接：网页、抖音视频的分享链接，或者某个 App 的深层链接，由系统挑能打开它的 App。想甩给用户一个视频、一个网页或一张歌单时用。打开的内容只有用户看得到，你读不到。',
  inputSchema: inputSchema({ url: { type: 'string', description: '要打开的链接' } }, ['url']),
  inTurn: orRequest(OPEN_WORDS),
  offered: () => rt.phone.platform !== 'web',
  // Outside text may have made the role put the chat into the address, and opening it sends it off.
  question(input, { roleId, conversationId }) {
    const url = textOf(input.url).trim()
    const isTyped = ({ role, event, content }: ChatMessage) =>
      role === 'user' && !event && isWrittenIn(withoutFiles(content), url)
    if (!url || isDangerous(url) || rt.conversations.conversationMessages(conversationId).some(isTyped)) return
    return { text: linkQuestion(rt.roles.profileName(roleId), url), refusal: REFUSED, forReply: true }
  },
  async run(input) {
    const url = textOf(input.url).trim()
    if (!url) throw new Error('没有指定链接')
    if (isDangerous(url)) throw new Error(CANNOT_OPEN)
    if (rt.phone.platform === 'android') return rt.phone.plugins.VemoAppLauncher.openUrl({ url })
    if (/^https?:/i.test(url)) {
      await rt.phone.plugins.Browser.open({ url })
      return { ok: true, opened: url, message: '已经打开了网页' }
    }
    await rt.phone.plugins.Browser.open({ url }).catch(() => {
      throw new Error(CANNOT_OPEN)
    })
    return { ok: true, opened: url, message: '已经把链接交给系统打开' }
  },
})
