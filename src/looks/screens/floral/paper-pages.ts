import { html } from 'lit-html'
import { weekdayOf } from '#src/runtime/basics/date-rules'
import { icon } from '#src/ui/icons/icon'
import type { IconName } from '#src/ui/icons/names'
import { toLocalDate } from '#src/ui/text/dates'
import { isIos } from '#src/ui/web-view/platform'
import { openFloralRecents, recentChatsHtml } from './chats'
import {
  actionButton,
  type Drawing,
  FLORAL_PAGES,
  type FloralPage,
  floralArt,
  floralImageHtml,
  NEXT,
  unreadDot,
  watercolor,
} from './parts'
import type { PhotoKind } from './photo-store'
import type { FloralPhotos } from './photos'

interface Person {
  name: string
  avatar: string
}

export interface PaperView {
  role: Person
  user: Person
  today: Date
  photos: FloralPhotos
}

const floralMasthead = (page: FloralPage, { today }: PaperView, drawing: Drawing, subtitle: string) => html`
  <header class="fl-masthead">
    <div class="fl-dateline"><b>vemo</b><time>${toLocalDate(today).replace(/-/g, '.')}　${weekdayOf(today)}</time></div>
    ${floralArt(drawing)}
    <h1>${FLORAL_PAGES[page].name}</h1>
    <p>${subtitle}</p>
  </header>
`

const PHOTO_FRAMES = {
  ear: { frame: 'fl-portrait', label: '自定义耳边照片' },
  touch: { frame: 'fl-postcard', label: '自定义触点照片' },
}

const photo = (kind: PhotoKind, { role, photos }: PaperView, caption: string) => html`
  <button
    class="${PHOTO_FRAMES[kind].frame} fl-taped"
    data-action="photo-${kind}"
    aria-label=${PHOTO_FRAMES[kind].label}
    @click=${() => photos.open(kind)}
  >
    ${floralImageHtml(photos.get(kind) || role.avatar, role.name)}<small class="cut">${caption}</small>
  </button>
`

const earPage = (view: PaperView) => html`
  ${floralMasthead('home-ear', view, 'dove', '今天也有人在等你回来')}
  <div class="fl-hero">
    ${photo('ear', view, 'YOU & ME')}
    <p class="fl-note fl-taped">晚安之前，<br />想听你说说话。${floralArt('flower')}</p>
    <div class="fl-framed"><span>${floralArt('flower')}</span></div>
    ${floralArt('letter')}${floralArt('flower')}
  </div>
  <div class="fl-quick">
    ${actionButton('home-mood', '', [watercolor('happy'), '心情'])}
    ${actionButton('home-diary', '', [floralArt('book'), '日记'])}
    ${actionButton('home-calendar', '', [watercolor('calendar'), '日历'])}
    ${actionButton('home-anniv', '', [watercolor('cake'), '纪念日'])}
  </div>
  <div class="fl-title">
    <h2>最近对话</h2>
    ${actionButton('home-new-chat', '', '新对话')}
    <button data-action="recent" @click=${openFloralRecents}>全部 ${NEXT}</button>
  </div>
  ${recentChatsHtml()}
  ${actionButton(
    'home-moments-entry',
    'fl-banner',
    html`<span><b>朋友圈</b>${unreadDot('moments')}<small>和他一起，收集平凡日子里的温柔。</small></span>${NEXT}`,
  )}
`

const words = (title: unknown, subtitle: string) => html`<span><b>${title}</b><small>${subtitle}</small></span>`

const tile = (action: string, title: unknown, subtitle: string, picture: unknown) =>
  actionButton(action, 'fl-tile', [words(title, subtitle), picture])

const tiles = () => [
  tile('home-android-social', '好友与群聊', '用 ID 或邀请码相遇', floralArt('letter')),
  tile('home-star-map', '星图', '记住共同的时刻', floralArt('seal')),
  tile('home-roster-entry', ['名册', unreadDot('roster')], '记住重要的人', floralArt('book')),
  tile('home-imprint', '关系印记', '属于我们的联结', floralArt('seal')),
  tile('home-pinned-notes', '重要便签', '不忘记的小事', floralArt('memo')),
  tile('home-world', '角色生活', '和他一起生活', floralArt('window')),
  isIos()
    ? tile('home-world-map', '世界地图', '一起走更远的地方', floralArt('map'))
    : tile('home-world-map', '我们的小城', '去你们的地方走走', floralArt('map')),
  tile('home-gomoku', '五子棋', '小小的对弈时光', floralArt('stones')),
]

const dateCard = (today: Date) =>
  actionButton(
    'home-calendar',
    'fl-date fl-taped',
    html`<span>${today.getMonth() + 1}月 · ${weekdayOf(today)}</span><b>${today.getDate()}</b><small>平凡的日子<br />也很珍贵。</small>`,
  )

const touchPage = (view: PaperView) => html`
  ${floralMasthead('home-touch', view, 'dove', '把日常，慢慢变成我们的故事')}
  <div class="fl-desk">${dateCard(view.today)}${photo('touch', view, `${view.role.name} · 在这里`)}</div>
  <div class="fl-title"><h2>一起做点什么</h2></div>
  <div class="fl-tiles">${tiles()}</div>
  ${actionButton('home-baby', 'fl-banner', [words('宝宝', '一个只属于我们的称呼'), floralArt('dove')])}
  <p class="fl-closing">把喜欢的日常，一页页收藏。</p>
`

const LISTS: [action: string, text: string, icon: IconName][][] = [
  [
    ['appearance', '外观主题', 'palette'],
    ['home-agent-config', '角色与模型', 'person'],
    ['home-tts', '声音与朗读', 'waves'],
  ],
  [
    ['home-guide', '使用说明', 'book'],
    ['home-backup', '数据与备份', 'archive'],
    ['privacy', '隐私与权限', 'lock'],
    ['home-settings-gear', '更多设置', 'sliders'],
  ],
  [
    ['home-user-affection', '角色好感度', 'flower'],
    ['home-diary', '我的日记', 'book'],
    ['home-imprint', '共同记忆', 'mail'],
  ],
]

const list = (rows: (typeof LISTS)[number]) => html`
  <div class="fl-list">
    ${rows.map(([action, text, name]) => actionButton(action, 'fl-row', html`${icon(name)}<b>${text}</b>${NEXT}`))}
  </div>
`

const profileCard = ({ name, avatar }: Person) =>
  actionButton(
    'home-user-profile',
    'fl-profile',
    html`
      <span class="fl-stamp">${floralImageHtml(avatar, name)}</span>
      <span class="fl-chat-text">
        <b><span class="cut">${name}</span>${NEXT}</b>
        <small>在花开的时节，<br />与更好的自己相遇。</small>
        <em>个人资料 ${NEXT}</em>
      </span>
    `,
  )

const minePage = (view: PaperView) => html`
  ${floralMasthead('home-settings', view, 'flower', '这里，收好你的每一部分')} ${profileCard(view.user)}
  <div class="fl-pair">
    ${tile('home-wallet', '我的钱包', '管理你的账户', icon('wallet'))}
    ${tile('home-user-shop', '我的商城', '遇见喜欢的东西', icon('gift'))}
  </div>
  ${LISTS.map(list)}
  <p class="fl-closing">— vemo / 私人的陪伴，安静地发生 —</p>
`

const CONTENTS = { 'home-ear': earPage, 'home-touch': touchPage, 'home-settings': minePage }

export const paperPage = (page: FloralPage, view: PaperView, active: boolean) => html`
  <main class="fl-page fl-page-host" id="fl-${page}" aria-label="花间来信 · ${FLORAL_PAGES[page].name}" ?hidden=${!active}>
    ${CONTENTS[page](view)}
  </main>
`
