/*
 * Turns one moment into the markup of its card, from the head down to the thread of likes and
 * comments. Nothing is remembered here: the open menu, the playing clip and the open comment field
 * are read from the context at each draw. `cardHtml` passes moment and context to the helpers,
 * which give `nothing` for parts the moment lacks. Clicks go back into the context, and work for
 * the agent goes through `act`, which redraws afterwards.
 */
import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { icon } from '#src/ui/icons/icon'
import { picturesOf } from '../../moments/moment-rules'
import type { Moment, MomentComment } from '../../types'
import { isOwnPicture, momentRelativeTime, pictureColumns, splitAtMentions } from '../moments/feed-rules'
import type { People } from '../moments/people'
import { pictureSource } from '../moments/picture-source'
import { deleteComment, deleteMoment, setBlocked, toggleLike } from './actions'
import type { Clips } from './clips'
import type { CommentField } from './comment-field'

/**
 * The feed builds a new one for each draw. `menuOf` is a plain value of that moment, while `clips`
 * and `commentField` are live objects that handlers may ask later.
 */
export interface CardContext {
  people: People
  clips: Clips
  commentField: CommentField
  /** The moment whose menu is open. */
  menuOf: string
  toggleMenu(momentId: string): void
  /** Does the work and shows what came of it. */
  act(work: () => Promise<unknown>): () => void
}

/**
 * One fixed drawing for each voice; it is not derived from the sound.
 */
const WAVE =
  'M3 11v2M9 9v6M15 6v12M21 8.5v7M27 4v16M33 2v20M39 7v10M45 9.5v5M51 5.5v13M57 3v18M63 7.5v9M69 10v4M75 11v2M81 8v8M87 4.5v15M93 2.5v19M99 6.5v11M105 5v14M111 9v6M117 7v10M123 9.5v5M129 8v8M135 10.5v3M141 10v4M147 11v2'

const highlightMentions = (text: string) =>
  splitAtMentions(text).map((piece, at) => (at % 2 ? html`<span class="mp-mention">@${piece}</span>` : piece))

/**
 * Takes only the length of the list. Three likes give '赞 3', none gives the bare label.
 */
const counted = (label: string, { length }: unknown[]) => (length ? `${label} ${length}` : label)

/**
 * Never less than one second for a very short clip: 0.3 rounds to 0 and shows 1″, while 12.6 shows
 * 13″.
 */
const seconds = (duration: number) => `${Math.max(1, Math.round(duration))}″`

const playSign = (isPlaying: boolean) => html`<span class="mp-play sign">◗${icon(isPlaying ? 'waves' : 'play')}</span>`

/**
 * A moment without a server record, or the user's own on the server, can be deleted. For the rest
 * the menu offers to block their author.
 */
const menuHtml = ({ id, server }: Moment, { act }: CardContext) =>
  !server || server.own
    ? html`<button @click=${act(() => deleteMoment(id))}>删除这条动态</button>`
    : html`<button @click=${act(() => setBlocked(server.userId, true))}>不看 TA 的朋友圈</button>`

const voiceHtml = ({ id, voice }: Moment, { clips }: CardContext) => {
  if (!voice) return nothing
  // Clips of moments and of comments share one player, so what is compared is the id of the very
  // item that holds the voice.
  const isPlaying = clips.playingId() === id
  return html`
    <button class="mp-voice" aria-pressed=${isPlaying} @click=${() => clips.playMomentVoice(id, voice.dataUrl)}>
      ${playSign(isPlaying)}
      <svg class="mp-wave" viewBox="0 0 150 24" preserveAspectRatio="xMinYMid slice" aria-hidden="true"><path d=${WAVE} /></svg>
      <b class="figures">${seconds(voice.duration)}</b><span class="small">点一下播放</span>
    </button>
    ${voice.text ? html`<p class="mp-transcript">${highlightMentions(voice.text)}</p>` : nothing}
  `
}

const picturesHtml = (moment: Moment) => {
  // Filtered before anything is counted, so columns and numbering fit what is shown: five sources
  // of which one is refused leave four, hence two columns and not three.
  const pictures = picturesOf(moment).filter(isOwnPicture)
  if (!pictures.length) return nothing
  const pictureHtml = (source: string, at: number) =>
    html`<span><img class="pic" loading="lazy" decoding="async" src=${pictureSource(source)} alt="图片 ${at + 1}" /></span>`
  return html`<div class="mp-pictures mp-cols-${pictureColumns(pictures.length)}">${pictures.map(pictureHtml)}</div>`
}

/**
 * Draws one comment with its author, whom it answers, its clip and its words. `id` here is the
 * comment's own; the moment's is always written `moment.id`.
 */
const commentHtml = (moment: Moment, comment: MomentComment, { people, clips, commentField, act }: CardContext) => {
  const { id, voice, replyToId } = comment
  /** Whoever was renamed since goes by the new name, as at the head of a card; the server has names of its own. */
  const nameOf = (one: MomentComment) => {
    const stored = people.momentAuthorName(one)
    return moment.server ? stored : people.nameOf(one.authorId, stored)
  }
  const name = nameOf(comment)
  // The answered comment is looked up in the same moment to get its author's name as it is now. If
  // it is gone, the name saved in the reply serves, and without that the '回复' mark is left out.
  const answered = moment.comments.find((one) => one.id === replyToId)
  const replyToName = answered ? nameOf(answered) : comment.replyToName
  const isPlaying = clips.playingId() === id
  const to = replyToName ? html`<span class="mp-to">回复 <bdi>${replyToName}</bdi> </span>` : nothing
  const clip = voice
    ? html`<button class="mp-clip reach" aria-label="播放语音评论" aria-pressed=${isPlaying} @click=${() => clips.playMomentVoice(id, voice.dataUrl)}>${playSign(isPlaying)} ${seconds(voice.duration)}</button>`
    : nothing
  // Comments under a server moment get no delete button, not even the user's own.
  const remove = moment.server
    ? nothing
    : html`<button class="sign" aria-label="删除这条评论" @click=${act(() => deleteComment(moment.id, id))}>删除${icon('bin')}</button>`
  return html`
    <p class="mp-comment">
      <b><bdi>${name}</bdi></b>：${to}${clip}${highlightMentions(comment.content)}
      <span class="mp-comment-actions"><button @click=${() => commentField.answer(moment.id, { id, name })}>回复</button>${remove}</span>
    </p>
  `
}

/**
 * Likes and comments in one box, which is left out when there are neither. Comments are keyed by
 * id, so when one is deleted the others keep their own elements.
 */
const threadHtml = (moment: Moment, context: CardContext) => {
  const { likes, likeNames, comments } = moment
  if (!likes.length && !comments.length) return nothing
  // Names belong to likes by position. An empty or absent name falls through to a lookup by id,
  // and then to '某人'.
  const likers = likes.map((id, at) => likeNames?.[at] || context.people.nameOf(id, '某人'))
  return html`
    <div class="mp-thread">
      ${likes.length ? html`<p class="mp-likes"><span class="sign">♥${icon('heart')}</span> ${likers.join('、')}</p>` : nothing}
      ${repeat(
        comments,
        ({ id }) => id,
        (comment) => commentHtml(moment, comment, context),
      )}
    </div>
  `
}

/**
 * The whole card. Menu and comment field are drawn only where their open id equals this moment's,
 * so at most one card shows each.
 */
export const cardHtml = (moment: Moment, context: CardContext) => {
  const { id, content, likes, comments } = moment
  const { people, commentField, menuOf, toggleMenu, act } = context
  const name = people.momentAuthorName(moment)
  // The user's own like is stored under the fixed id 'user'.
  const isLiked = likes.includes('user')
  return html`
    <article class="mp-card">
      <header class="mp-card-head">
        ${people.momentAvatarHtml(moment.authorId, name)}
        <div class="mp-who"><b class="cut">${name}</b><time class="small">${momentRelativeTime(moment.createdAt, Date.now())}</time></div>
        <button class="icon-button mp-card-more" aria-label="这条动态的更多操作" aria-expanded=${menuOf === id} @click=${() => toggleMenu(id)}>${icon('more')}</button>
      </header>
      ${menuOf === id ? html`<div class="mp-card-menu">${menuHtml(moment, context)}</div>` : nothing}
      ${content ? html`<p class="mp-text">${highlightMentions(content)}</p>` : nothing}
      ${voiceHtml(moment, context)} ${picturesHtml(moment)}
      <div class="mp-actions">
        <button class=${isLiked ? 'mp-liked' : ''} @click=${act(() => toggleLike(id))}>${icon('heart')}${counted(isLiked ? '已赞' : '赞', likes)}</button>
        <button aria-expanded=${commentField.openUnder() === id} @click=${() => commentField.toggle(id)}>${icon('chat')}${counted('评论', comments)}</button>
      </div>
      ${threadHtml(moment, context)} ${commentField.openUnder() === id ? commentField.html(id, name) : nothing}
    </article>
  `
}
