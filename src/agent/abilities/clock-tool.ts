import type { Runtime } from '../../runtime/runtime'
import { weekdayStamp } from '../history/message-text-rules'
import { type LocalTool, NO_INPUT } from '../tools/local-tool-rules'

export const createClockTool = (rt: Runtime): LocalTool => ({
  name: 'get_local_time',
  title: '查询本地准确时间',
  description:
    '查看用户设备上准确的本地日期、星期、时间和时区。聊到现在几点、今天几号、作息、早晚或安排，回答又取决于当前时间时，随时可以直接查，不要靠猜。时间和话题无关时，不要为了显得知道时间而机械地查询或报时。',
  inputSchema: NO_INPUT,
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
