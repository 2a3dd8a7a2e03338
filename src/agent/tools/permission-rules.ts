import type { PlatformName } from '#src/platform/types'
import type { ToolPermission } from '../types'

const ASK = [
  'notes_create',
  'notion_create_page',
  'reminder_create',
  'calendar_event_create',
  'calendar_events_list',
  'get_current_location',
  'voice_speak',
  'game_start',
  'open_app',
  'view_user_affection',
  'web_search',
  'record_period_log',
]

const DENY = ['add_phone_wishlist_item', 'add_browser_history']

const ALLOW = [
  'notes_list',
  'notion_search',
  'notion_read_page',
  'reminders_list',
  'send_voice_message',
  'game_guess',
  'control_device',
  'lock_apps',
  'get_local_time',
  'get_usage_stats',
  'lock_conversation',
  'unlock_conversation',
  'memory_save',
  'add_map_place',
  'mark_place_visit',
  'set_user_remark',
  'adjust_user_affection',
  'update_emotion_state',
  'create_star_card',
  'express_affectionate_action',
  'adjust_character_affection',
  'get_now_playing',
  'play_music',
  'open_link',
  'read_group_chats',
  'list_characters',
  'create_group_chat',
  'post_moment',
  'read_moments',
  'character_list_friends',
  'character_add_friend',
  'character_send_dm',
  'server_group_speak',
  'send_group_message',
  'read_messages',
  'reveal_phone_passcode',
  'check_phone_passcode',
  'leave_group_chat',
  'invite_to_group_chat',
  'block_character',
  'unblock_character',
  'write_phone_diary',
  'read_phone_chats',
  'read_pinned_notes',
  'read_user_chat_with',
  'shop_browse_products',
  'shop_view_cart',
  'shop_add_to_cart',
  'shop_list_product',
  'shop_unlist_product',
  'view_user_alipay_balance',
  'transfer_to_user',
  'respond_to_transfer',
  'update_signature',
  'save_last_user_sticker',
  'send_saved_sticker',
]

/** Tools of the phone apps alone. */
const ALLOW_ON_PHONES = [
  'request_city_tracking',
  'invite_to_city',
  'respond_city_invite',
  'share_city_place',
  'plan_city_life',
  'read_city_map',
  'city_arrive',
  'remember_city_place',
  'image_library',
  'use_library_image',
  'journal_add_sticker',
  'set_phone_wallpaper',
  'write_phone_memo',
]

const each = (names: string[], permission: ToolPermission): Record<string, ToolPermission> =>
  Object.fromEntries(names.map((name) => [name, permission]))

/** A tool without an entry asks. */
export const defaultToolPermissions = (platform: PlatformName): Record<string, ToolPermission> => ({
  ...each(ASK, 'ask'),
  ...each(DENY, 'deny'),
  ...each(ALLOW, 'allow'),
  ...(platform === 'web' ? {} : each(ALLOW_ON_PHONES, 'allow')),
})
