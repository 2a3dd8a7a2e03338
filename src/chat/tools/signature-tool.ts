import { inputSchema, type LocalTool } from '#src/agent/tools/local-tool-rules'
import { shortText } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'

export const createSignatureTool = (rt: Runtime): LocalTool => ({
  name: 'update_signature',
  title: '修改你的个性签名',
  description:
    '修改聊天顶栏里、你名字下面的那句个性签名。心情或态度变了，或者用户让你改时用。立刻生效，回复里不用再说一遍“已修改”。用你自己的口吻写一句话。',
  inputSchema: inputSchema(
    {
      signature: { type: 'string', description: '新的签名，建议 30 字以内；空字符串就是清空，恢复默认展示' },
    },
    ['signature'],
  ),
  needs: ['signature'],
  ability: ({ character: { signature } }) =>
    `聊天顶栏里，你的名字下面有一句个性签名，现在${signature ? `是「${signature}」` : '还是默认的占位文字'}。心情变了，或者 TA 让你改，就用 update_signature 换掉，不用先征得同意。`,
  inTurn: 'always',
  async run(input, { roleId }) {
    const signature = shortText(input.signature, 60)
    rt.roles.patchCharacter(roleId, { signature })
    await rt.records.persistSettings()
    const message = signature
      ? `签名已换成「${signature}」，用户马上能在聊天顶栏看到`
      : '签名已清空，聊天顶栏恢复默认展示'
    return { ok: true, signature, message }
  },
})
