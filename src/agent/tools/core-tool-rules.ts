/** The tools that every role starts from; all others come with a switch, a platform or something to work on. */
export const CORE_TOOL_NAMES = new Set(
  (
    'memory_save set_user_remark view_user_affection adjust_user_affection update_emotion_state create_star_card ' +
    'express_affectionate_action add_map_place mark_place_visit notes_create notes_list notion_search ' +
    'notion_read_page notion_create_page reminder_create reminders_list calendar_event_create calendar_events_list ' +
    'get_current_location voice_speak game_start game_guess web_search open_app'
  ).split(' '),
)
