import { displayTime, inputSchema, type LocalTool } from '#src/agent/tools/local-tool-rules'
import { nonNegative, textOf } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'
import { STICKER_TYPES } from '../art/sticker-rules'
import { allowsSelfLook } from './library-rules'

const PAGE = 30

const uses = () => import('./library-uses')

export const createImageTools = (rt: Runtime): LocalTool[] => {
  const tools: LocalTool[] = [
    {
      name: 'image_library',
      title: '查看你的图库',
      description:
        '列出用户上传到你图库、或在聊天里发给你的图片。只返回编号、备注和来源，不代表你看过图片内容。拿到imageId后可以发送图片、收藏为表情、设为聊天背景或贴进手账；没有列出的图片不要编造。',
      ability:
        '你的图库里只有 TA 上传或发给你的图片：先用 image_library 查编号和备注，再用 use_library_image 发送、收藏为表情或设为聊天背景。给手账贴贴纸用 journal_add_sticker，要先把那篇日记存好（已有的日记用 notes_list 查）。没看过的图不要猜内容，编号不要编；工具成功了，才能说做好了。',
      inputSchema: inputSchema({ offset: { type: 'integer', description: '从0开始翻页，每次最多30张' } }),
      async run(input, { roleId }) {
        const items = rt.imageLibrary.getImageLibrary(roleId)
        const offset = Math.floor(nonNegative(input.offset))
        const end = offset + PAGE
        const images = items.slice(offset, end).map(({ image: _, ...told }) => ({
          ...(told.createdAt > 0 && { time: displayTime(told.createdAt) }),
          ...told,
        }))
        return { ok: true, total: items.length, images, nextOffset: end < items.length ? end : null }
      },
    },
    {
      name: 'use_library_image',
      title: '使用图库图片',
      description:
        '用image_library返回的imageId（当前可用图片的C/G编号也可以），真正把图片发到本轮聊天、收藏为表情包或设为聊天背景。只能用用户提供的已有图片。',
      inputSchema: inputSchema(
        { imageId: { type: 'string' }, action: { type: 'string', enum: ['send', 'sticker', 'background'] } },
        ['imageId', 'action'],
      ),
      async run({ action, imageId }, context) {
        const { saveLibrarySticker, sendLibraryImage, setLibraryBackground } = await uses()
        const { id: roleId, character } = rt.roles.requireRole(context.roleId)
        if (action === 'send') return sendLibraryImage(rt, context, textOf(imageId))
        if (action === 'sticker') return saveLibrarySticker(rt, roleId, textOf(imageId))
        if (action !== 'background') throw new Error('不支持的图片操作')
        if (!allowsSelfLook(character)) throw new Error('用户已关闭你更换背景的权限')
        return setLibraryBackground(rt, roleId, textOf(imageId))
      },
    },
    {
      name: 'journal_add_sticker',
      title: '给手账贴一张',
      description:
        '给你们的手账添一张贴纸，不改动文字和已有的贴纸。用内置的stickerType，或图库的imageId。贴在日记上要先用notes_create或notes_list拿到entryId；target为shared是共同手账，cover是它的封面，calendar是日历上的一天。page从0数起，通常是0；x、y是页面的百分比，size是页宽的百分比。贴好后用户还可以移动或删除。',
      inputSchema: inputSchema({
        target: { type: 'string', enum: ['shared', 'cover', 'calendar'] },
        entryId: { type: 'string' },
        book: { type: 'string', enum: ['shared'] },
        date: { type: 'string', description: 'calendar使用YYYY-MM-DD' },
        page: { type: 'integer', minimum: 0, maximum: 100 },
        imageId: { type: 'string' },
        stickerType: { type: 'string', enum: [...STICKER_TYPES] },
        x: { type: 'number', minimum: 0, maximum: 100 },
        y: { type: 'number', minimum: 0, maximum: 100 },
        size: { type: 'number', minimum: 8, maximum: 70 },
        rotation: { type: 'number', minimum: -45, maximum: 45 },
        frame: { type: 'string', enum: ['cut', 'circle', 'photo'] },
      }),
      run: async (input, { roleId }) => (await uses()).addLibraryJournalSticker(rt, roleId, input),
    },
  ]
  return tools.map((tool) => ({
    ...tool,
    offered: ({ ownChat = false }) => ownChat && rt.phone.platform !== 'web',
    inTurn: 'always',
    async run(input, context) {
      rt.imageLibrary.requireTurnOfRole(context)
      return tool.run(input, context)
    },
  }))
}
