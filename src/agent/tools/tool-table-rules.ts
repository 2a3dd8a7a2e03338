import type { PlatformName } from '#src/platform/types'
import type { ToolPermission } from '../types'

interface ToolRow {
  /** What a role does with the tool, in words for the user: they follow its name, or "TA". */
  deed: string
  /** Whether the role may, until the user decides. A tool without this asks. */
  usually?: ToolPermission
  /** A browser does not know it yet. */
  onPhonesOnly?: true
  /** The role's own affair: unless the user asks, the reply speaks neither of it nor of its failure. Answers a record. */
  unspoken?: true
}

/** The settings are read without the runtime, so this is plain data. The compiler asks every tool for its row. */
const ROWS = {
  memory_save: { deed: '记住一件事', usually: 'allow' },
  set_user_remark: { deed: '给你起一个称呼', usually: 'allow' },
  view_user_affection: { deed: '看看你打的好感度', usually: 'ask' },
  adjust_user_affection: { deed: '调整对你的好感度', usually: 'allow', unspoken: true },
  update_emotion_state: { deed: '把此刻的心情写到情绪卡上', usually: 'allow', unspoken: true },
  create_star_card: { deed: '把你们的一个时刻写进星图', usually: 'allow', unspoken: true },
  express_affectionate_action: { deed: '用一个小动作回应你', usually: 'allow' },
  add_map_place: { deed: '把一个地方放到世界地图上', usually: 'allow' },
  mark_place_visit: { deed: '在世界地图上记下来过一个地方', usually: 'allow' },
  notes_create: { deed: '写笔记或日记', usually: 'ask' },
  notes_list: { deed: '翻看写过的笔记和日记', usually: 'allow' },
  notion_search: { deed: '在你的 Notion 里找页面', usually: 'allow' },
  notion_read_page: { deed: '读一页 Notion 的内容', usually: 'allow' },
  notion_create_page: { deed: '在你的 Notion 里写一页新的', usually: 'ask' },
  reminder_create: { deed: '到时候提醒你一件事', usually: 'ask' },
  reminders_list: { deed: '看看已经有哪些提醒', usually: 'allow' },
  calendar_event_create: { deed: '往日历里加一个日程', usually: 'ask' },
  calendar_events_list: { deed: '看看你接下来的安排', usually: 'ask' },
  get_current_location: { deed: '看看你现在在哪里', usually: 'ask' },
  voice_speak: { deed: '把一段话读给你听', usually: 'ask' },
  game_start: { deed: '和你开一局小游戏', usually: 'ask' },
  game_guess: { deed: '在小游戏里走下一步', usually: 'allow' },
  web_search: { deed: '上网查一查', usually: 'ask' },
  open_app: { deed: '帮你打开手机上的另一个 App', usually: 'ask' },
  shape_my_life: { deed: '改一改自己的生活设定' },
  control_device: { deed: '调整你连接的设备', usually: 'allow' },
  send_voice_message: { deed: '给你发一条语音', usually: 'allow' },
  lock_apps: { deed: '锁定或解锁你手机上的 App', usually: 'allow' },
  lock_conversation: { deed: '把你留在这段对话里', usually: 'allow' },
  unlock_conversation: { deed: '解除对话锁定', usually: 'allow' },
  get_usage_stats: { deed: '看看你手机的使用时长和电量', usually: 'allow' },
  get_now_playing: { deed: '看看你在听什么', usually: 'allow' },
  play_music: { deed: '帮你放一首歌', usually: 'allow' },
  read_messages: { deed: '看看你手机上最近的消息通知', usually: 'allow' },
  open_link: { deed: '打开一个链接', usually: 'allow' },
  get_local_time: { deed: '看一眼现在几点、今天几号', usually: 'allow' },
  read_group_chats: { deed: '翻看群里说过的话', usually: 'allow' },
  send_group_message: { deed: '在群里说话', usually: 'allow' },
  leave_group_chat: { deed: '退出一个群', usually: 'allow' },
  list_characters: { deed: '看看名册里有谁', usually: 'allow' },
  create_group_chat: { deed: '拉一个新的群', usually: 'allow' },
  invite_to_group_chat: { deed: '拉人进群', usually: 'allow' },
  block_character: { deed: '拉黑一个角色', usually: 'allow' },
  unblock_character: { deed: '不再拉黑一个角色', usually: 'allow' },
  adjust_character_affection: { deed: '改变对另一个角色的看法', usually: 'allow', unspoken: true },
  post_moment: { deed: '发一条朋友圈', usually: 'allow' },
  read_moments: { deed: '翻翻朋友圈', usually: 'allow' },
  character_list_friends: { deed: '看看自己在服务器上的好友', usually: 'allow' },
  character_add_friend: { deed: '在服务器上认识新朋友', usually: 'allow' },
  character_send_dm: { deed: '给服务器上的好友发消息', usually: 'allow' },
  server_group_speak: { deed: '在服务器的群里说话', usually: 'allow' },
  check_phone_passcode: { deed: '看看自己小手机的密码', usually: 'allow' },
  reveal_phone_passcode: { deed: '把自己小手机的密码告诉你', usually: 'allow' },
  write_phone_diary: { deed: '在自己的小手机里写日记', usually: 'allow', unspoken: true },
  read_phone_chats: { deed: '翻看自己小手机里的私聊', usually: 'allow' },
  add_phone_wishlist_item: { deed: '往心愿单里加一件东西', usually: 'deny', unspoken: true },
  read_pinned_notes: { deed: '翻看钉起来的便签', usually: 'allow' },
  add_browser_history: { deed: '在小手机上留下看过的网页', usually: 'deny', unspoken: true },
  record_period_log: { deed: '帮你记一笔生理期', usually: 'ask' },
  read_user_chat_with: { deed: '看看你和另一个角色的聊天', usually: 'allow' },
  shop_browse_products: { deed: '看看商城里有什么', usually: 'allow' },
  shop_view_cart: { deed: '看看自己的购物车', usually: 'allow' },
  shop_add_to_cart: { deed: '把喜欢的东西放进购物车', usually: 'allow' },
  shop_list_product: { deed: '在商城里卖自己的东西', usually: 'allow' },
  shop_unlist_product: { deed: '收回自己在卖的东西', usually: 'allow' },
  set_wallet_balance: { deed: '改自己小手机里的余额' },
  view_user_alipay_balance: { deed: '看看你在小手机里的余额', usually: 'allow' },
  transfer_to_user: { deed: '给你转账', usually: 'allow' },
  respond_to_transfer: { deed: '领取或退回你的转账', usually: 'allow' },
  update_signature: { deed: '换一条自己的签名', usually: 'allow' },
  save_last_user_sticker: { deed: '收藏你刚发的表情', usually: 'allow' },
  send_saved_sticker: { deed: '发一张收藏的表情', usually: 'allow' },
  view_user_shop_cart: { deed: '看看你在商城里的购物车' },
  get_baby_status: { deed: '看看宝宝' },
  care_for_baby: { deed: '照顾宝宝' },
  record_baby_moment: { deed: '记下宝宝的一个时刻' },
  read_baby_memories: { deed: '翻看宝宝的成长册' },
  write_phone_memo: { deed: '在自己的小手机里写一条心痕', usually: 'allow', onPhonesOnly: true, unspoken: true },
  set_phone_wallpaper: { deed: '换自己小手机的壁纸', usually: 'allow', onPhonesOnly: true },
  image_library: { deed: '看看图库里有哪些图片', usually: 'allow', onPhonesOnly: true },
  use_library_image: { deed: '用一张图库里的图片', usually: 'allow', onPhonesOnly: true },
  journal_add_sticker: { deed: '在你们的手帐里贴一张贴纸', usually: 'allow', onPhonesOnly: true },
  request_city_tracking: { deed: '看你在小城里的足迹', usually: 'allow', onPhonesOnly: true },
  invite_to_city: { deed: '约你去小城里的一个地方', usually: 'allow', onPhonesOnly: true },
  respond_city_invite: { deed: '答应或婉拒你的邀约', usually: 'allow', onPhonesOnly: true },
  share_city_place: { deed: '把小城里的地方发到聊天里', usually: 'allow', onPhonesOnly: true },
  plan_city_life: { deed: '决定今天去哪里、做什么', usually: 'allow', onPhonesOnly: true },
  read_city_map: { deed: '看看小城里有哪些地方', usually: 'allow', onPhonesOnly: true },
  city_arrive: { deed: '记下自己到了哪里', usually: 'allow', onPhonesOnly: true },
  remember_city_place: { deed: '记下你们在一个地方的事', usually: 'allow', onPhonesOnly: true },
} satisfies Record<string, ToolRow>

export type ToolName = keyof typeof ROWS

export const TOOL_TABLE: Record<string, ToolRow> = ROWS

export const defaultToolPermissions = (platform: PlatformName): Record<string, ToolPermission> =>
  Object.fromEntries(
    Object.entries(TOOL_TABLE).flatMap(([name, { usually, onPhonesOnly }]) =>
      usually && !(onPhonesOnly && platform === 'web') ? [[name, usually]] : [],
    ),
  )
