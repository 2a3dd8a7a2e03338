import type { Runtime } from '#src/runtime/runtime'
import { weekdayStamp } from '../history/message-text-rules'
import { type LocalTool, NO_INPUT } from '../tools/local-tool-rules'

const READ_STAMPS =
  '关于时间：你确实知道现在几点。每条用户消息开头方括号里的就是发送时间，最新那条就是现在；不要说自己不知道时间。隔了很久，或者需要比分钟更细的时间，才调用 get_local_time。'
const ASK_CLOCK =
  '你真的有 get_local_time：聊到时间、日期、星期，或者任何取决于“现在”的事，就调用它，照结果回答，不要猜。'

export const createClockTool = (rt: Runtime): LocalTool => ({
  name: 'get_local_time',
  title: '查询本地准确时间',
  description:
    '查看用户设备上准确的本地日期、星期、时间和时区。聊到现在几点、今天几号、作息、早晚或安排，回答又取决于当前时间时，随时可以直接查，不要靠猜。时间和话题无关时，不要为了显得知道时间而机械地查询或报时。',
  inputSchema: NO_INPUT,
  ability: () => (rt.phone.platform === 'android' && rt.records.settings().messageTimestamps ? READ_STAMPS : ASK_CLOCK),
  inTurn: 'always',
  async run() {
    const now = rt.phone.clock.now()
    const date = new Date(now)
    return {
      ok: true,
      iso: date.toISOString(),
      display: `${date.getFullYear()}年${weekdayStamp(now).slice(1, -1)}`,
      timezoneOffsetMinutes: -date.getTimezoneOffset(),
    }
  },
})
