import { inputSchema, type LocalTool } from '#src/agent/tools/local-tool-rules'
import { shortText } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'
import { asTold, LINE_LENGTH } from './memory-rules'

/** Models copy the date that they read above other lines. */
const COPIED_DATE = /^（写于\d+年\d+月\d+日 周.）\s*(?:- )?|\s*（写于\d+年\d+月\d+日 周.）$/g

export const createMemoryTool = (rt: Runtime): LocalTool => ({
  name: 'memory_save',
  title: '保存长期记忆',
  description:
    '把一条值得永久记住的信息写进你的固定记忆：用户的喜好、希望怎么被称呼、你们的约定、重要的经历。聊到这类内容就主动记下，不用等用户要求。每次只记一条，提炼成一两句客观陈述。用户不想让谁知道的事，把“别告诉谁”也写进同一条。用户能在「长期记忆」页看到、修改和删除每一条，所以不要写用户不希望被记录的内容。',
  inputSchema: inputSchema({ content: { type: 'string', description: '要记住的事实，一两句话' } }, ['content']),
  inTurn: 'always',
  async run(input, { roleId }) {
    const content = shortText(input.content, LINE_LENGTH).replace(COPIED_DATE, '')
    if (!content) throw new Error('记忆内容不能为空')
    if (!rt.memories.roomOf(roleId)) throw new Error('记忆条目已达上限（200 条），请先在「长期记忆」页整理')
    if (rt.memories.linesOf(roleId).some((line) => [line.content, asTold(line).content].includes(content))) {
      return { ok: true, duplicated: true, message: '这条已经记过了' }
    }
    const [entry] = await rt.memories.remember(roleId, 'assistant', [content])
    return { ok: true, entry }
  },
})
