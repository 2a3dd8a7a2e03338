import type { WidgetRenderers } from '../host/host-types'
import { anniversaryCard } from './anniversary'
import { calendarCard } from './calendar'
import { diaryCard } from './diary'
import { gomokuCard } from './gomoku'
import { momentsCard } from './moments'
import { moodCard } from './mood/mood'
import { photoCard } from './photo'
import { recentChatCard } from './recent-chat'
import './cards.css'

/** What is inside a card, by its kind. */
export const WIDGET_RENDERERS: WidgetRenderers = {
  'recent-chat': recentChatCard,
  mood: moodCard,
  diary: diaryCard,
  calendar: calendarCard,
  anniversary: anniversaryCard,
  moments: momentsCard,
  gomoku: gomokuCard,
  photo: photoCard,
}
