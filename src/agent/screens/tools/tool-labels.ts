import type { PlatformName } from '#src/platform/types'
import { TOOL_TABLE, type ToolName } from '../../tools/tool-table-rules'

/** What the tool does is described only where there is more to say. */
type Label = [name: ToolName, title: string, description?: string]

const TOWN: Label[] = [
  ['request_city_tracking', '申请虚拟轨迹授权', 'TA 想看你在小城里的足迹时，先来问你'],
  ['invite_to_city', '邀请去小城'],
  ['respond_city_invite', '回应地点邀请'],
  ['share_city_place', '分享地图地点'],
  ['plan_city_life', '安排自己的生活'],
  ['read_city_map', '查看小城'],
  ['city_arrive', '到达小城地点'],
  ['remember_city_place', '地点回忆'],
]

const PHONE: Label[] = [
  ['set_phone_wallpaper', '更换小手机壁纸', '选择默认壁纸或他自己图库的图片；只影响这个角色的小手机'],
  ['write_phone_memo', '写心痕', '角色在小手机里记录未说出口的念头；与共同手帐分开'],
  ['image_library', '查看他的图库'],
  ['use_library_image', '使用图库图片', 'TA 把图库里的图片发给你，或存成表情；默认允许'],
  ['journal_add_sticker', '给手帐贴贴纸'],
]

const SHARED: Label[] = [
  ['add_map_place', '添加地图地点（世界地图）'],
  ['mark_place_visit', '标记来过某地点（世界地图）', 'TA 记录自己或你来过某个地点，地点上会显示「来过」'],
  ['update_emotion_state', '更新内心状态（情绪卡）'],
  ['create_star_card', '在星图上记回忆卡片', 'TA 主动把真正值得记住的共同时刻写成卡片；每天最多 5 张，仅安卓版'],
  ['notes_create', '创建笔记或日记'],
  ['notes_list', '查找笔记与日记'],
  ['notion_search', '搜索 Notion 页面'],
  ['notion_read_page', '读取 Notion 页面'],
  ['notion_create_page', '新建 Notion 页面'],
  ['reminder_create', '创建提醒'],
  ['reminders_list', '查看提醒'],
  ['calendar_event_create', '创建系统日程'],
  ['calendar_events_list', '查看系统日程'],
  ['get_current_location', '查询当前定位', '每次询问＝使用前确认；允许＝相关对话可直接查询；禁止＝不提供定位工具'],
  ['voice_speak', '语音朗读'],
  ['game_start', '开始小游戏'],
  ['game_guess', '小游戏操作'],
  ['get_local_time', '查询本地时间', 'TA 看一眼现在几点、今天几号；默认允许'],
  ['open_app', '打开/切换 App'],
  ['web_search', '联网搜索', '搜索公开网页获取当前信息；调用第三方接口，每天有次数上限，用完要等第二天'],
  ['view_user_affection', 'TA 申请查看你的角色好感度', '不论怎么选，TA 每次查看前都会问你'],
  ['adjust_user_affection', 'TA 随时调整对你的好感度', 'TA 按你们相处的感受打分；默认允许'],
  ['adjust_character_affection', 'TA 调整对其他角色的评分'],
  ['character_list_friends', '查看角色好友（服务器）'],
  ['character_add_friend', '加角色好友（服务器）'],
  ['character_send_dm', '角色私聊（服务器）'],
  ['server_group_speak', '在服务器群聊发言'],
  ['add_phone_wishlist_item', '小手机·心愿单', 'TA 往心愿单里加一件东西；默认禁止以节省上下文'],
  ['add_browser_history', '小手机·浏览记录', 'TA 在小手机上留下看过的网页；默认禁止以节省上下文'],
  ['shop_browse_products', '小手机·逛商城'],
  ['shop_view_cart', '小手机·查看购物车'],
  ['shop_add_to_cart', '小手机·加购物车'],
  ['shop_list_product', '小手机·上架商品'],
  ['shop_unlist_product', '小手机·下架商品'],
]

const ON_IPHONES: Record<string, string> = { mark_place_visit: 'TA 只记录自己的到访；你的足迹由你主动打卡' }

export interface ToolLabel {
  name: string
  title: string
  description: string
}

/** The tools whose permission the user decides, in words for the user. */
export const toolLabels = (platform: PlatformName): ToolLabel[] =>
  [...(platform === 'web' ? [] : [...TOWN, ...PHONE]), ...SHARED].map(([name, title, description]) => ({
    name,
    title,
    description: (platform === 'ios' && ON_IPHONES[name]) || description || `TA ${TOOL_TABLE[name]?.deed}`,
  }))

/** What the platform does not offer yet. */
export const plannedToolLabels = (platform: PlatformName): ToolLabel[] =>
  platform === 'web' ? [{ name: 'image_library', title: '图片库', description: '开发中：由用户选择图片' }] : []
