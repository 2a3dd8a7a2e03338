import type { Runtime } from '#src/runtime/runtime'
import { displayTime, inputSchema, type LocalTool } from '../tools/local-tool-rules'

/**
 * Where the user is, what is near, the way there and the weather, which a connected service may know; "你想去哪" is
 * small talk.
 */
const PLACE_WORDS =
  /(?:^|[^去])哪(?!能)|这[里儿边附]|[离从][我这]|附近|近.?[的点]|周[边围]|多远|远[不吗么]|(?:^|[^一])路(?![上过人边])|怎么[走去坐]|多[久长](?!了)|什么.{0,2}地方|这是哪|位置|定.?位|地[址图]|导.?航|(?:楼下|旁边).{0,4}有|[走坐下放][错反过丢散]|[铁车油几]站|到[了家站公].{0,2}[没吗]|找[个不](?!人|地缝)|[几少]公里|[几少]度|当地|天气(?!真|好|太|不)|有[雨雪]|下.?[雨雪](?![了天下])|[雨雪].?[吗没]|[冷热大堵]不(?![了丁])|带伞|穿[什啥多]|空气|[气降]温|雾/

const END = '(?:$|[^\\u4e00-\\u9fa5，,]|[啊呀呢吗嘛了吧])'
/** "我在哪里见过你" goes on, and asks something else; so does "我在哪，家就在哪". */
const WHERE_AM_I = new RegExp(
  `^(?!.*你在哪).*(?:我们?|咱们?|这[里儿]?)(?:现在|此刻|目前|这会儿|这|人|正|到底|是)*在(?:哪[里儿]?|什么地方)${END}`,
)
const POSITION = /当前位置|(?:我|我的|现在的|当前|获取|[查看]一?下?)定位(?!就?是[^哪什])|定位(?:一下|我)|^定位$/
const PLACES = '好吃|好玩|餐厅|饭店|咖啡|医院|药店|商场|超市|景点|酒店|停车|充电'
const NEARBY = new RegExp(`(?:当地|附近|周边).{0,12}(?:${PLACES}|去哪|有什么)`)
/** "我在附近的咖啡店等你" seeks nothing. */
const SEEKS = /[?？吗哪找查]|什么|怎么|多少|有没有|推荐|呢$|^(?:这?附近|周边|当地)的.{2,4}$/
/** "离我生日还有多久" asks for no way. */
const DISTANCE =
  /(?:^|[^你])(?:离我|离这|从我这|从这里).{0,16}(?:多远|距离|路线|怎么走|(?:走|开车|打车|坐车|过去|车程).{0,4}多久)/
const HOME = new RegExp(`我们?(?:现在|这会儿|是不是|快|已经)*到家(?:了没有?|了吗|没有?)${END}`)

/** Nothing but a plain question about where the user is; for the rest the model decides by itself. */
const asksForPlace = (text: string): boolean =>
  [WHERE_AM_I, POSITION, DISTANCE, HOME].some((words) => words.test(text)) ||
  text.split(/[，,。！!；;]/).some((clause) => NEARBY.test(clause) && SEEKS.test(clause))

const REFUSALS: Record<number, string> = {
  1: '没有获得定位权限，请在系统设置中允许 Vemo 使用位置信息',
  2: '暂时无法获取当前位置，请确认手机定位服务已开启',
  3: '定位超时，请到开阔处再试一次',
}

export const createLocationTool = (rt: Runtime): LocalTool => ({
  name: 'get_current_location',
  title: '查询当前定位',
  description:
    '读取一次用户手机此刻的位置：经纬度、精度、时间和地图链接。聊到现在在哪、附近有什么、距离、路线或回家时，主动调用它，不要猜。它不知道天气：只有 TA 连接的服务（mcp__ 开头的工具）也许查得到；没有这样的工具，就直说你看不到那边的天气。每次调用要不要确认，由用户的权限设置决定；每次只读取一次，不会在后台跟踪。',
  inputSchema: inputSchema({
    highAccuracy: { type: 'boolean', description: '是否优先高精度，默认 true，可能更慢、更耗电' },
  }),
  inTurn: PLACE_WORDS,
  demandedBy: asksForPlace,
  async run({ highAccuracy }) {
    const fix = await rt.phone.position({ precise: highAccuracy !== false }).catch(({ code, message }) => {
      throw new Error(REFUSALS[code] || message || '定位失败')
    })
    const { latitude, longitude } = fix
    const at = fix.at || rt.phone.clock.now()
    const accuracyMeters = Math.round(fix.accuracy || 0)
    return {
      ok: true,
      latitude,
      longitude,
      accuracyMeters,
      time: displayTime(at),
      capturedAt: new Date(at).toISOString(),
      mapUrl: `https://www.google.com/maps?q=${latitude},${longitude}`,
      message: `当前位置已获取，精度约 ${accuracyMeters} 米`,
    }
  },
})
