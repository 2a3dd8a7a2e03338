import { inputSchema, type LocalTool } from '#src/agent/tools/local-tool-rules'
import { orRequest } from '#src/agent/tools/request-rules'
import { shortText } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'

export const createRemarkTool = (rt: Runtime): LocalTool => ({
  name: 'set_user_remark',
  title: '给 TA 起专属称呼',
  description:
    '给正在和你说话的人起一个只有你会用的专属称呼或备注，像亲近的人之间才有的昵称。用户自己的名字不受影响，称呼随时可以换。关系变亲近了、聊到称呼了、或者你想到更好的，都可以主动调用。用户会在「双向备注」页看到，也可以修改或清除。',
  inputSchema: inputSchema(
    { remark: { type: 'string', description: '一两个口语化、有温度的词；空字符串表示清除，重新用 TA 自己的名字' } },
    ['remark'],
  ),
  needs: ['remark'],
  inTurn: orRequest(
    /备注|昵称|称呼|[外绰]号|[小花]名|爱称|[叫喊]我|管我|改口|存.{0,3}我|[叫喊](?:老[公婆]|哥哥|姐姐)|我.{0,4}名字|以后.{0,2}[叫喊]|[取起改].{0,6}名|call me/i,
  ),
  async run(input, { roleId }) {
    const remark = shortText(input.remark, 30)
    rt.roles.patchCharacter(roleId, { assistantRemark: remark })
    await rt.records.persistSettings()
    return { ok: true, remark }
  },
})
