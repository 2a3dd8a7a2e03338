import { inputSchema, type LocalTool, NO_INPUT } from '#src/agent/tools/local-tool-rules'
import { orRequest } from '#src/agent/tools/request-rules'
import type { ToolContext } from '#src/agent/types'
import { numberOf } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'
import { MOST_SAVED_STICKERS, SAVED_STICKER_SIZE } from '../saved-sticker-rules'

const STICKER_WORDS =
  /表情|贴[纸图]|收藏|[动斗梗存]图|[发来有要丢这].{0,6}图(?!书)|[猫狗熊]头|存下来|收[着下好]|sticker/i

/** "这张你留着" names nothing: the picture has just been sent. */
const inTurn: LocalTool['inTurn'] = (words, messages) =>
  orRequest(STICKER_WORDS)(words) ||
  messages
    .filter(({ role }) => role === 'user')
    .slice(-2)
    .some(({ image }) => image)

const lastImageOfUser = (rt: Runtime, roleId: string): string => {
  const { messages } = rt.records.db()
  for (let at = messages.length - 1; at >= 0; at -= 1) {
    const { characterId, role, image } = messages[at]!
    if (image && role === 'user' && characterId === roleId) return image
  }
  throw new Error('最近没有收到可以收藏的图片')
}

const conversationOf = (rt: Runtime, { roleId, conversationId }: ToolContext) => {
  const current = rt.conversations.findConversation(conversationId)
  return current?.characterId === roleId ? current : rt.conversations.latestConversation(roleId)
}

export const createStickerTools = (rt: Runtime): LocalTool[] => [
  {
    name: 'save_last_user_sticker',
    title: '收藏用户刚发的表情包',
    description:
      '把用户最近发来的一张图收进你的表情包。TA 发了可爱的表情、让你收着，或者你自己喜欢时用；以后可以用 send_saved_sticker 发回去。',
    ability:
      '你有自己收藏的表情包：喜欢 TA 发来的图，就用 save_last_user_sticker 收起来；气氛合适时，用 send_saved_sticker 发一张。',
    inputSchema: NO_INPUT,
    inTurn,
    async run(_input, { roleId }) {
      const image = await rt.chatMedia.loadChatMedia(lastImageOfUser(rt, roleId))
      if (!image) throw new Error('那张图片找不到了，没法收藏')
      const small = await rt.phone.scaleImage(image, SAVED_STICKER_SIZE)
      const { savedStickers } = rt.roles.requireActingRole(roleId).character
      const isKept = savedStickers.some((sticker) => sticker === image || sticker === small)
      const kept = isKept ? savedStickers : [...savedStickers, small].slice(-MOST_SAVED_STICKERS)
      rt.roles.patchCharacter(roleId, { savedStickers: kept })
      await rt.records.persistSettings()
      return { ok: true, count: kept.length, message: '已经收藏进你的表情包了' }
    },
  },
  {
    name: 'send_saved_sticker',
    title: '发送收藏的表情包',
    description:
      '把你收藏的一张表情包真正发到当前聊天里。可以说发第几张，不说就随机一张。图里是什么你看不到：TA 点名要某一张时你认不出来，别说发出的就是那张。成功后，这张图就真的在聊天记录里了。',
    inputSchema: inputSchema({ index: { type: 'number', description: '第几张，从 1 数起' } }),
    inTurn,
    async run(input, context) {
      const stickers = rt.roles.findRole(context.roleId)?.character.savedStickers ?? []
      if (!stickers.length) throw new Error('你还没有收藏任何表情包')
      const wanted = Math.round(numberOf(input.index))
      const index = stickers[wanted - 1] ? wanted : 1 + Math.floor(rt.phone.random() * stickers.length)
      const conversation = conversationOf(rt, context)
      if (!conversation) throw new Error('当前没有可以发送表情包的聊天')
      const createdAt = rt.phone.clock.now()
      rt.messages.append({
        id: rt.newId(),
        conversationId: conversation.id,
        characterId: context.roleId,
        role: 'assistant',
        content: '',
        image: stickers[index - 1],
        createdAt,
      })
      conversation.updatedAt = createdAt
      await rt.records.persistDb()
      return { ok: true, index, message: '表情包已经真实发送到当前聊天' }
    },
  },
]
