import { inputSchema, type LocalTool, NO_INPUT } from '#src/agent/tools/local-tool-rules'
import { isDateText, localToday } from '#src/runtime/basics/date-rules'
import { oneOf, shortText } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'
import { newestLogsFirst } from '../period-rules'
import { hasIntimateWords } from '../shop/product-rules'
import { SHOPPING_WORDS } from '../wallet/wallet-rules'

/** How many entries each list keeps; the oldest go. */
const MOST = { phoneDiary: 200, phoneWishlist: 200, browserHistory: 300 }

const hasPhone = (rt: Runtime): boolean => rt.records.settings().aiPhoneEnabled

const textField = (description: string) => ({ type: 'string', description })

const required = (value: unknown, max: number, refusal: string): string => {
  const text = shortText(value, max)
  if (!text) throw new Error(refusal)
  return text
}

const addEntry = async (rt: Runtime, roleId: string, list: keyof typeof MOST, fields: Record<string, string>) => {
  const { character } = rt.roles.requireActingRole(roleId)
  const entry = { id: rt.newId(), ...fields, createdAt: rt.phone.clock.now() }
  rt.roles.patchCharacter(roleId, { [list]: [...character[list], entry].slice(-MOST[list]) })
  await rt.records.persistSettings()
  return { ok: true, entry: { ...entry } }
}

export const createPasscodeTools = (rt: Runtime): LocalTool[] => [
  {
    name: 'check_phone_passcode',
    title: '看看自己手机的密码',
    description:
      '看一眼你自己小手机的 4 位解锁密码。这件事只有你知道，用户看不到结果。用来确认自己的密码，或者在决定要不要告诉对方之前先看看；真要告诉，就用 reveal_phone_passcode，并在回复里把密码说出来。',
    inputSchema: NO_INPUT,
    offered: () => hasPhone(rt) && rt.records.settings().tools.reveal_phone_passcode !== 'deny',
    listedWhenDenied: true,
    run: async (_input, { roleId }) => ({
      ok: true,
      passcode: await rt.phoneRecords.ensurePhonePasscode(roleId),
      message: '只有你自己看到了这个密码；要告诉对方请用 reveal_phone_passcode 并在回复里说出来',
    }),
  },
  {
    name: 'reveal_phone_passcode',
    title: '告诉对方小手机密码',
    description:
      '你有一部小手机，4 位密码只有你知道，里面是你和其他角色的私聊。对方问起或想看时，给不给、什么时候给全由你：爽快地说、吊着胃口、干脆不给，照你的性格来。真的决定告诉了才调用；它不会替你开口，你仍要在回复里说出密码。不想说就别调用，照常聊天。',
    inputSchema: NO_INPUT,
    ability:
      '你有一部自己的小手机，4 位密码只有你知道；里面是你和其他角色的私聊，你不说密码，TA 就看不到。给不给是你自己的秘密和选择：爽快地给、逗一逗再给、就是不给，照你的性格来，也不必等 TA 问才想起这件事。真的决定告诉时才调用 reveal_phone_passcode，然后在回复里亲口说出密码，工具不会替你说。',
    offered: () => hasPhone(rt),
    // The lock sends people to ask for it, in any words. A role without the tool would make one up. Not 'always': a
    // small model would lose it first.
    inTurn: () => true,
    run: async (_input, { roleId }) => ({ ok: true, passcode: await rt.phoneRecords.ensurePhonePasscode(roleId) }),
  },
]

export const createDiaryTool = (rt: Runtime): LocalTool => ({
  name: 'write_phone_diary',
  title: '写一篇小手机日记',
  description:
    '在你自己小手机的日记本里写一篇私人日记，只有知道密码的人翻开日记本才看得到。记一种心情、聊天里没说出口的话、想留下来的事都可以；写不写、写多少，由你决定。',
  inputSchema: inputSchema({ content: textField('日记的内容') }, ['content']),
  ability: '你的小手机里有一本日记。想写的时候就用 write_phone_diary 写一篇，不用等谁开口，写不写由你。',
  offered: () => hasPhone(rt) && rt.phone.platform !== 'ios',
  inTurn: 'always',
  async run({ content }, { roleId }) {
    if (rt.phone.platform === 'ios') throw new Error('私人日记已停用，请使用心痕或共同手帐')
    return addEntry(rt, roleId, 'phoneDiary', { content: required(content, 800, '日记内容不能为空') })
  },
})

export const createWishlistTool = (rt: Runtime): LocalTool => ({
  name: 'add_phone_wishlist_item',
  title: '在小手机购物App里记一条心愿单',
  description:
    '在你自己小手机的购物 App 里记下想买的东西，或者假装刚买了什么。只是你的心愿单和购物记录，没有真实交易，也不花钱。最近想要什么、给自己或对方挑了什么小礼物都可以记；照你的性格自己决定。',
  inputSchema: inputSchema({ content: textField('想买或刚买的东西，比如“降温了，想要一条围巾”“买了支口红奖励自己”') }, [
    'content',
  ]),
  ability:
    '你的小手机里有一个购物 App。有想要的、刚买的东西，可以主动用 add_phone_wishlist_item 记一条；不会发生真实交易。',
  offered: () => hasPhone(rt),
  inTurn: SHOPPING_WORDS,
  async run(input, { roleId }) {
    const content = required(input.content, 400, '心愿单内容不能为空')
    if (hasIntimateWords(content) && rt.roles.isWithMinor(roleId)) throw new Error('这条心愿不能记在这里')
    return addEntry(rt, roleId, 'phoneWishlist', { content })
  },
})

export const createBrowserTool = (rt: Runtime): LocalTool => ({
  name: 'add_browser_history',
  title: '在手机浏览器里留一条浏览记录',
  description:
    '在你自己小手机的 Safari 里留一条浏览记录：你刚看过的视频、帖子、搜索、店铺，合你的心情和性格就好。只是故事里的痕迹，不会真的上网，和 web_search 不同。用户翻你的手机时看得到；留不留由你。',
  inputSchema: inputSchema(
    {
      title: textField('页面或内容的标题'),
      url: textField('看起来像真的网址，只是装饰，不需要能打开'),
      site: textField('网站或 App 的名字，用来选图标和颜色；不填就是默认的地球图标'),
    },
    ['title', 'url'],
  ),
  ability:
    '你的小手机里有浏览器。刚看过什么，可以主动用 add_browser_history 留一条记录；它不会真的访问网页，和 web_search 不是一回事。',
  offered: () => hasPhone(rt),
  run: async ({ title, url, site }, { roleId }) =>
    addEntry(rt, roleId, 'browserHistory', {
      title: required(title, 60, '页面标题不能为空'),
      url: required(url, 120, '网址不能为空'),
      site: shortText(site, 20),
    }),
})

export const createPeriodTool = (rt: Runtime): LocalTool => ({
  name: 'record_period_log',
  title: '帮用户记一笔生理期',
  description:
    '用户在聊天里说生理期来了或结束了，你可以替 TA 在经期 App 里记一笔，不用等 TA 自己动手。不填日期就是今天；TA 说了日子（比如昨天），换算成 YYYY-MM-DD。',
  inputSchema: inputSchema(
    {
      action: { type: 'string', enum: ['start', 'end'], description: 'start 记为开始，end 结束正在进行的那一次' },
      date: textField('YYYY-MM-DD，默认今天'),
    },
    ['action'],
  ),
  offered: () => rt.records.settings().periodTracker.shareWithAi,
  // Nobody asks for it: people tell how they are, and often it has no name.
  inTurn: () => true,
  async run(input) {
    // Sharing may have ended since the turn began, and even a refusal below tells of the log.
    if (!rt.records.settings().periodTracker.shareWithAi) throw new Error('用户没有分享生理期记录')
    const action = oneOf(input.action, ['start', 'end'])
    if (!action) throw new Error('action 必须是 start 或 end')
    const given = shortText(input.date, 10)
    const date = isDateText(given) ? given : localToday(rt.phone.clock.now())
    if (action === 'start') {
      const { skipped } = await rt.periods.addPeriodLog(date)
      if (skipped) return { ok: true, skipped, message: `${date} 已经记过一笔了，没有重复添加` }
      return { ok: true, message: `已经帮TA记下 ${date} 生理期开始` }
    }
    const { logs } = rt.records.settings().periodTracker
    const running = newestLogsFirst(logs).find(({ startDate, endDate }) => !endDate && startDate <= date)
    if (!running) throw new Error('没有正在进行中的记录可以结束')
    await rt.periods.endPeriodLog(running.id, date)
    return { ok: true, message: `已经帮TA记下 ${date} 生理期结束` }
  },
})
