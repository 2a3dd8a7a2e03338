import { html, render } from 'lit-html'
import { entryAt, lifeEntryTitle } from '#src/life/pages/journal-rules'
import { isBusyEntry } from '#src/town/places/life-entry-rules'
import { agent } from '#src/ui/agent'
import { selectElement, writeText } from '#src/ui/elements'
import { icon } from '#src/ui/icons/icon'
import type { IconName } from '#src/ui/icons/names'
import { callLocalApi } from '#src/ui/local-api'
import { pages } from '#src/ui/pages'
import { homeAvatarHtml } from '#src/ui/pictures/avatar'
import { toLocalDate } from '#src/ui/text/dates'
import { isIos, isNativeApp } from '#src/ui/web-view/platform'
import { todayTargets } from './today-rules'

const TODAY_CARDS: Record<string, { icon: IconName; title: string; copy: string }> = {
  'home-world': { icon: 'clock', title: '角色生活', copy: '看看 TA 今天在忙什么' },
  'home-baby': { icon: 'baby', title: '看看宝宝', copy: '小家伙又长大了一点' },
  'home-diary': { icon: 'book', title: '写日记', copy: '把今天留给明天的你' },
  'home-gomoku': { icon: 'board', title: '下一局棋', copy: 'TA 每一步都有话说' },
  'home-message-center': { icon: 'chat', title: '看一眼消息', copy: '微信 / QQ / 抖音' },
  'home-world-map': { icon: 'map', title: '世界地图', copy: '去你们的地方走走' },
  'home-mood': { icon: 'moon', title: '记一笔心情', copy: '今天感觉怎么样？' },
  'home-imprint': { icon: 'print', title: '关系印记', copy: '轮流留下一点真心话' },
}

/** What one could do now. A card does what the cell of the same feature does, so it needs that cell. */
export const renderTodayCards = (): void => {
  const place = selectElement('#home-today')
  if (!place) return
  const now = new Date()
  const leads = (id: string) =>
    selectElement(`#${id}`) !== null &&
    !(id === 'home-world-map' && isNativeApp()) &&
    !(id === 'home-baby' && agent().listBabies().length === 0)
  const targets = todayTargets({ hour: now.getHours(), weekday: now.getDay() }, isIos() ? 3 : 2, leads)
  render(
    targets.map((id, at) => {
      const card = TODAY_CARDS[id]!
      return html`
        <button
          class="home-today-card ${at || isIos() ? '' : 'lead'}"
          data-today-target=${id}
          @click=${() => selectElement(`#${id}`)?.click()}
        >
          <span class="ic">${icon(card.icon)}</span><b>${card.title}</b><span class="note">${card.copy}</span
          ><span class="next">›</span>
        </button>
      `
    }),
    place,
  )
}

const doingAt = (hour: number, name: string): string => {
  if (hour < 6) return '夜很深了'
  if (hour < 11) return `${name} 的一天开始了`
  if (hour < 14) return '午后，慢慢来'
  if (hour < 18) return `${name} 在忙 TA 的事`
  return hour < 23 ? `${name} 在这里等你` : '夜深了，TA 还醒着'
}

let moodTag = ''

/** What the active role is in the middle of, where it lives days of its own. */
const currentEntry = () =>
  agent().getWorldSettings().enabled ? entryAt(agent().getWorldTimeline(), Date.now()) : undefined

/** Empty while the home has no baby. */
export const babyName = (): string => agent().listBabies()[0]?.name ?? ''

/** Who is there, and what they are doing. */
export const renderAtmosphereCard = (): void => {
  const { character } = agent().getSettings()
  const name = character.name.trim() || 'TA'
  const avatar = selectElement('#home-atmos-avatar')
  if (!avatar) return
  // A lone "T" would tell nobody anything.
  const faceless = !character.avatar && name === 'TA'
  render(faceless ? html`<span class="avatar">TA</span>` : homeAvatarHtml(character.avatar, name), avatar)
  const planned = currentEntry()
  const outing = !(planned && isBusyEntry(planned)) && agent().getCityOuting?.(agent().getSettings().activeProfileId)
  const entry = outing ? undefined : planned
  const title = outing ? `在${outing}` : entry && lifeEntryTitle(entry, true)
  // It may be the user's own: dinner with their mother is nothing that the role does.
  const isOnCalendar = entry?.source === 'existing_calendar'
  render(
    title
      ? html`<span class="now">${isOnCalendar ? '日历上' : `${name} 此刻`}：</span>${title}`
      : doingAt(new Date().getHours(), name),
    selectElement('#home-atmos-doing')!,
  )
  writeText('home-atmos-copy', entry?.moodText || '聊聊天，或者一起做点什么。')
  const tags = [
    moodTag,
    !entry && agent().getWorldSettings().enabled && '生活进行中',
    entry?.isUserPresent && !isOnCalendar && '你也在场',
    babyName() && `🍼 ${babyName()}`,
  ].filter(Boolean)
  render(
    tags.slice(0, 3).map((tag) => html`<span class="chip"><span class="cut">${tag}</span></span>`),
    selectElement('#home-atmos-tags')!,
  )
}

/** A card whose question fails keeps its words. */
export const refreshMoodCard = async (): Promise<void> => {
  const moods = await callLocalApi('/moods?limit=1').catch(() => null)
  if (!moods) return
  const mood = moods[0]?.date === toLocalDate() ? moods[0] : undefined
  const words = mood ? mood.note || '今天的心情已经记下了' : isIos() ? '今晚想说点什么？' : '今晚的心情还没写'
  writeText('home-mood-copy', words)
  render(
    mood?.emoji ? html`<span class="home-mood-face">${mood.emoji}</span>` : html`🌙${icon('moon')}`,
    selectElement('#home-mood-emoji')!,
  )
  // The moon is what the card wears while nothing is written.
  moodTag = mood?.emoji && mood.emoji !== '🌙' ? `${mood.emoji} ${words}` : ''
  renderAtmosphereCard()
  pages.refreshWidgets('mood')
}

/** On a phone every role has a journal of its own; there may be a page of today in another one. */
const noPageToday = (): string => {
  if (isIos()) return '写下今天的第一行'
  return isNativeApp() ? `今天和${agent().getSettings().character.name.trim() || 'TA'}还没写` : '今天还没有写日记'
}

export const refreshDiaryCard = async (): Promise<void> => {
  const notes = await callLocalApi('/notes?kind=diary').catch(() => null)
  if (!notes) return
  const page = notes.find(({ date }) => date === toLocalDate())
  const words = page && (page.title || page.content || '今天的日记已经写下了').slice(0, 32)
  writeText('home-diary-copy', words ?? noPageToday())
  pages.refreshWidgets('diary')
}
