import { expect, test } from 'vitest'
import { startWithTools } from '#dev/phone/apps/test-tools'
import { toolLabels } from '#src/agent/screens/tools/tool-labels'
import { defaultToolPermissions } from '#src/agent/tools/tool-table-rules'
import type { CallMessage } from '#src/agent/types'
import type { PlatformName } from '#src/platform/types'
import type { WalletTransfer } from '#src/role-phone/types'

const names = (text: string) => text.trim().split(/\s+/)

const openTurns = async (platform: PlatformName) => {
  const { rt, phone, use } = await startWithTools({ platform })
  const context = { roleId: rt.roles.activeRoleId(), conversationId: '', ownChat: true }
  const offeredFor = (content: string) => rt.toolList.toolNamesForTurn([{ role: 'user', content }], context)
  return { rt, phone, use, context, offeredFor }
}

test('a role that may do everything is offered its tools in their order', async () => {
  const { rt, phone, context, offeredFor } = await openTurns('android')
  await phone.finish(rt.roles.createProfile({ character: { name: '苏苏' } }))
  rt.records.settings().crossCharacterChatVisible = true
  rt.roles.patchCharacter(context.roleId, { pinnedNotes: [{ content: '怕冷' } as never] })
  rt.records.settings().voiceMessages.enabled = true
  rt.controllers.registerVoiceMessageController({ isReady: () => true, create: async () => ({}) })
  const core = names(`
    memory_save set_user_remark view_user_affection adjust_user_affection update_emotion_state create_star_card
    express_affectionate_action notes_create notes_list notion_search notion_read_page notion_create_page
    reminder_create reminders_list calendar_event_create
    calendar_events_list get_current_location voice_speak game_start game_guess web_search open_app`)
  const added = names(`
    send_voice_message open_link get_local_time
    list_characters create_group_chat block_character unblock_character adjust_character_affection
    post_moment read_pinned_notes read_user_chat_with set_wallet_balance view_user_alipay_balance transfer_to_user
    update_signature save_last_user_sticker send_saved_sticker view_user_shop_cart image_library use_library_image
    journal_add_sticker`)
  const closed = names(`
    shape_my_life control_device lock_apps lock_conversation unlock_conversation get_usage_stats get_now_playing
    play_music read_messages read_group_chats send_group_message leave_group_chat invite_to_group_chat read_moments
    character_list_friends character_add_friend character_send_dm server_group_speak check_phone_passcode
    reveal_phone_passcode write_phone_diary read_phone_chats add_phone_wishlist_item add_browser_history
    record_period_log shop_browse_products shop_view_cart shop_add_to_cart shop_list_product shop_unlist_product
    respond_to_transfer get_baby_status care_for_baby record_baby_moment read_baby_memories write_phone_memo
    set_phone_wallpaper request_city_tracking invite_to_city respond_city_invite share_city_place plan_city_life
    read_city_map city_arrive remember_city_place add_map_place mark_place_visit`)
  const known = new Set([...core, ...added, ...closed])
  expect((await offeredFor('你好')).filter((name) => known.has(name))).toEqual([...core, ...added])
  const builtin = rt.toolList.listBuiltinTools().map(({ name }) => name)
  expect(builtin.filter((name) => !/_place/.test(name))).toEqual(core)
})

test.each([
  ['ios', '你好', ''],
  ['ios', '这部电影在哪能看', ''],
  ['ios', '附近有药店吗', 'get_current_location'],
  ['ios', '那个网页呢', 'open_link'],
  ['web', '那个网页呢', ''],
  ['ios', '一起写手账', 'notes_create notes_list'],
  ['web', '一起写手账', ''],
  ['web', '陪我下盘棋', 'game_start game_guess'],
  ['web', '零花钱呢', 'set_wallet_balance view_user_alipay_balance transfer_to_user'],
  ['web', '试试朗读文字，再 WEB_SEARCH', 'voice_speak web_search'],
] as const)('on %s, %s brings along: %s', async (platform, content, along) => {
  const { offeredFor } = await openTurns(platform)
  const always = names(`
    memory_save view_user_affection adjust_user_affection update_emotion_state express_affectionate_action
    get_local_time update_signature reminder_create reminders_list calendar_event_create calendar_events_list`)
  always.push(
    ...(platform === 'web'
      ? ['add_map_place', 'mark_place_visit']
      : ['image_library', 'use_library_image', 'journal_add_sticker']),
  )
  expect((await offeredFor(content)).sort()).toEqual([...always, ...(along ? names(along) : [])].sort())
})

test('people ask in their own words, and small talk brings nothing along', async () => {
  const { rt, phone, context, offeredFor } = await openTurns('web')
  await phone.finish(rt.roles.createProfile({ character: { name: '林小雨', userRemark: '阿姐' } }))
  await phone.finish(rt.roles.createProfile({ character: { name: '周砚', userRemark: '男朋友' } }))
  await phone.finish(rt.roles.createProfile({ character: { name: '陆川', userRemark: '老公' } }))
  rt.roles.patchCharacter(context.roleId, { userRemark: '老公' })
  rt.records.settings().periodTracker.shareWithAi = true
  rt.records.settings().aiPhoneEnabled = true
  const asked: Record<string, string[]> = {
    post_moment: ['咱俩官宣吧', '去给我点个赞', '你昨天发的那个什么意思', '秀个恩爱呗'],
    transfer_to_user: ['给我100块', '借两百', '发我五十', '把钱还我', '怎么还没收'],
    notes_create: ['待办加一条', '列个购物清单', '帮我存一下wifi密码', '单子上还有啥', '再写一页'],
    create_group_chat: ['组个群嘛', '小雨也来', '阿姐今天说什么了，我们刚才聊到一半就散了'],
    set_user_remark: ['给我取个外号', '以后就喊我老大'],
    block_character: ['别理小雨了', '把他屏蔽掉'],
    save_last_user_sticker: ['回我个表情嘛', '收藏这张', '来个委屈巴巴的'],
    voice_speak: [
      '发条语音给我嘛',
      '好久没听到你声音了',
      '给我念一遍',
      '说句晚安，要用说的',
      '开车呢看不了字，你直接说',
    ],
    get_current_location: ['我迷路了', '最近的地铁站在哪', '我坐过站了吧', '今天要带伞吗'],
  }
  for (const [name, ways] of Object.entries(asked)) {
    for (const text of ways) expect(await offeredFor(text), text).toContain(name)
  }
  const usual = await offeredFor('你好')
  const smallTalk = [
    '睡到十点，舒服',
    '我爸讲了半小时',
    '明天又是周一',
    '工资还没发',
    '图书馆没座位',
    '今天天气真好',
    '他来了',
    '我永远记得你',
    '八块钱一碗面',
    '一群人在跳舞',
    '好想念书的时候',
    '加班',
    '开会去了',
    '把我气死了',
    '对门的老太太给我送了一碗饺子',
    '头发吹到一半睡着了',
    '出差第三天，想家里的狗',
    '和老朋友吃了顿火锅',
    '老公抱抱',
    '你好优秀',
    '来聊聊天呗',
    '我在发呆',
    '我要去图书馆',
    '大不了辞职',
    'aaaaa好烦',
    '接下来下雨了',
  ]
  for (const text of smallTalk) expect(await offeredFor(text), text).toEqual(usual)

  const picture: CallMessage = { role: 'user', content: '这张你留着', image: 'data:image/png;base64,' }
  expect(await rt.toolList.toolNamesForTurn([picture], context)).toContain('save_last_user_sticker')
})

test('whoever takes up an offer gets what was offered', async () => {
  const { rt, context, offeredFor } = await openTurns('web')
  const says = (role: CallMessage['role'], content: string): CallMessage => ({ role, content })
  const answered = (offers: string[], answer: string, ...begun: CallMessage[]) =>
    rt.toolList.toolNamesForTurn(
      [says('user', '在吗'), ...offers.map((offer) => says('assistant', offer)), says('user', answer), ...begun],
      context,
    )
  const usual = await offeredFor('你好')
  const accepted: [string, string, string][] = [
    ['想喝奶茶吗？我给你转点钱。', '嗯嗯', 'transfer_to_user'],
    ['我可要发朋友圈炫耀了哦', '发吧', 'post_moment'],
    ['我新存了一张小狗的表情包。要不要看？', '发来', 'send_saved_sticker'],
    ['那我以后叫你小月亮。', '好呀，那你不许这么叫别人', 'set_user_remark'],
  ]
  for (const [offer, answer, name] of accepted) expect(await answered([offer], answer), offer).toContain(name)
  const chatty =
    '要不我给你转点钱，你去买点好吃的？我一会儿到家，先把湿衣服换了，再给你打电话，听你说说今天都干了什么。'
  expect(await answered([chatty], '好呀')).toContain('transfer_to_user')
  expect(await answered(['我给你转点钱？'], '好呀', says('assistant', '好，那'))).toContain('transfer_to_user')
  expect(await answered(['我给你转点钱？', '外面风好大。'], '可以啊')).toContain('transfer_to_user')

  // People say one thing in several messages, and the role answers them together.
  const more = ['先去洗个澡', '今天好热'].map((text) => says('user', text))
  expect(await answered(['我给你转点钱？'], '好呀', ...more)).toContain('transfer_to_user')
  expect(await answered(['在呢'], '转我二十块吃饭', ...more)).toContain('transfer_to_user')

  const event = {
    ...says('user', '（这是一条系统事件，不是用户说的话：用户现在不想回复你的上一条消息。）'),
    event: true,
  }
  const goesOn = [says('user', '睡啦'), says('assistant', '明早要不要我给你转点钱？'), event]
  expect(await rt.toolList.toolNamesForTurn(goesOn, context)).toContain('transfer_to_user')
  expect(
    await rt.toolList.toolNamesForTurn([event, says('assistant', '还在忙吗'), says('user', '刚下班')], context),
  ).toEqual(usual)

  // The answer's own words count as if they stood alone.
  expect(await answered(['怎么啦？'], '你直接说')).toContain('voice_speak')

  expect(await answered(['到家了吗？晚上想吃什么？'], '面条')).toEqual(usual)
  expect(await answered(['我给你按按肩膀。'], '舒服')).toEqual(usual)
  expect(await answered(['我今天领工资了。'], '好呀')).toEqual(usual)
  expect(await answered(['要不要我陪你？'], '好呀')).toEqual(usual)
  expect(await answered(['我给你转点钱？'], '不用啦')).toEqual(usual)
})

test('a role that speaks first has the tools for what it is told to do', async () => {
  const { rt, context } = await openTurns('web')
  const told = { ...context, instruction: '你答应过给用户零花钱，现在转账给 TA' }
  expect(await rt.toolList.toolNamesForTurn([], told)).toContain('transfer_to_user')
})

test('whoever sends money need not speak of it', async () => {
  const { rt, phone, context } = await openTurns('ios')
  await phone.finish(rt.wallet.setUserWalletBalance(50))
  const put = (transfer: WalletTransfer) =>
    rt.messages.append({
      id: 'm',
      conversationId: 'c',
      characterId: context.roleId,
      role: 'user',
      content: '',
      createdAt: 1,
      transfer,
    })
  await phone.finish(rt.wallet.createUserTransfer(context.roleId, { amount: 20 }, put))
  const offered = await rt.toolList.toolNamesForTurn([{ role: 'user', content: '中午吃啥' }], context)
  expect(offered).toContain('respond_to_transfer')
})

test('whoever has had something noted may ask for it in any words', async () => {
  const { use, offeredFor } = await openTurns('ios')
  const usual = await offeredFor('物业电话多少')
  await use('notes_create', { kind: 'diary', content: '晴' })
  expect(await offeredFor('物业电话多少')).toEqual(usual)
  await use('notes_create', { title: '物业电话', content: '8233 1122' })
  expect((await offeredFor('物业电话多少')).filter((name) => !usual.includes(name))).toEqual(['notes_list'])
})

test('a running game takes a bare number as a guess', async () => {
  const { use, offeredFor } = await openTurns('web')
  expect(await offeredFor('50')).not.toContain('game_guess')
  await use('game_start')
  expect(await offeredFor('50')).toContain('game_guess')
  await expect(use('game_guess')).rejects.toThrow('要猜哪个数字？')
})

test('no tool works for a role that was deleted while its reply was coming', async () => {
  const { rt, phone, context } = await openTurns('android')
  const tools = rt.toolList.listLocalTools(context)
  await phone.finish(rt.roles.createProfile())
  await phone.finish(rt.roles.deleteProfile(context.roleId))
  const before = JSON.stringify(rt.records.db())
  const written = { title: '雨', content: '下雨了', remark: '小雨', signature: '下雨了', desc: '一把伞' }
  const input = { ...written, amount: 5, price: 5, accept: true, appNames: [] }
  for (const tool of tools) {
    const run = rt.toolRunner.runTool(tool, input, context)
    await expect(phone.finish(run), tool.name).rejects.toThrow('当前角色不存在')
  }
  expect(JSON.stringify(rt.records.db())).toBe(before)
})

test.each(['android', 'ios', 'web'] as const)('on %s only tools have a permission or a label', async (platform) => {
  const { rt } = await openTurns(platform)
  const named = [...Object.keys(defaultToolPermissions(platform)), ...toolLabels(platform).map(({ name }) => name)]
  expect(named.filter((name) => rt.joins.tools.every((tool) => tool.name !== name))).toEqual([])
})
