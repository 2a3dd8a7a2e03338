/*
 * Builds lit-html templates for the town's encounters: the archive of all of them, one scene in
 * full, and the settings for partner, tracking and chance meetings. Data comes in through a Visit,
 * chiefly its town snapshot, and what the user does goes back out through the Visit's callbacks.
 * The templates keep no state of their own, so a change shows once they are drawn again with new
 * data. The words typed into a scene are the one thing written from here, into `drafts`, so that
 * they outlive a redraw. Lookups by id fall back to readable substitutes for people and places
 * that have left the snapshot.
 */
import { html, nothing, svg } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { repeat } from 'lit-html/directives/repeat.js'
import { styleMap } from 'lit-html/directives/style-map.js'
import { clockText, localToday, monthDayOf } from '#src/runtime/basics/date-rules'
import { fitHeight } from '#src/ui/controls/growing-field'
import { icon } from '#src/ui/icons/icon'
import { drawingHtml } from '#src/ui/pictures/drawing'
import type { CityPlace, CityScene, CitySceneView, CitySnapshot, SceneMessage } from '../../types'
import { faceHtml, type TownPerson } from '../look/faces'

/** What the views show, and what their controls do. */
export interface Visit {
  view: CitySceneView
  /**
   * The key under which speakHtml reads and stores the unsaid words, so it has to match the scene
   * being drawn.
   */
  sceneId: string
  town: CitySnapshot
  voiceOn: boolean
  status: string
  /** Days whose scenes have been looked for. The others are not drawn: there may be years of them. */
  unfolded: Set<string>
  /** What was typed in a scene and not said yet. */
  drafts: { get(sceneId: string): string; set(sceneId: string, words: string): void }
  /**
   * Runs on each click on a day's heading, on folding as well as unfolding, so the same day can
   * arrive many times.
   */
  unfold(day: string): void
  show(view: CitySceneView, sceneId?: string): void
  /**
   * Called without a place from the empty archive, and with the scene's own place from a single
   * scene.
   */
  openMap(placeId?: string): void
  /**
   * Like `say`, `goOn`, `putAway` and `savePartner`, this is handed to lit-html as a bare
   * function. It is then called with the event and without the Visit as `this`, so an
   * implementation must not rely on `this`.
   */
  toggleVoice(): void
  say(event: SubmitEvent): void
  goOn(): void
  putAway(): void
  savePartner(event: SubmitEvent): void
  /**
   * With a requestId this answers that one request. Without it, the tracking switch in
   * settingsHtml asks for the opposite of the present state.
   */
  grant(granted: boolean, requestId?: string): void
  switchEncounters(on: boolean): void
}

/**
 * Has every field a drawn place needs, so callers can read its name and coordinates without
 * checking for a missing place.
 */
const GONE: CityPlace = { id: '', name: '旧地点', icon: '', district: '', x: 50, y: 50 }

/**
 * An undefined id matches no place and ends in GONE too, so the result is never undefined.
 */
export const placeOf = ({ places }: CitySnapshot, placeId: string | undefined): CityPlace =>
  places.find(({ id }) => id === placeId) ?? GONE

/**
 * The fallback keeps the id that was asked for. lineHtml then puts the name stored in the message
 * over the one found here, so old lines keep their speaker's name after that person is gone.
 */
export const personOf = ({ people }: CitySnapshot, id: string): TownPerson =>
  people.find((person) => person.id === id) ?? { id, name: '已离开的角色', avatar: '' }

/**
 * Unlike the two lookups above, this one can return undefined, and the caller has to decide what
 * to show then.
 */
export const sceneOf = ({ scenes }: CitySnapshot, sceneId: string): CityScene | undefined =>
  scenes.find(({ id }) => id === sceneId)

/** Where the town's picture shows the place. */
export const spotOf = ({ x, y }: CityPlace) => styleMap({ '--x': String(x), '--y': String(y) })

const dayText = (at: number): string => {
  const date = new Date(at)
  // The year is compared at the moment of drawing, in local time. Drawn in 2025, a scene from 2024
  // gets "2024年" before its month and day, and one from 2025 gets the month and day alone.
  const otherYear = date.getFullYear() === new Date().getFullYear() ? '' : `${date.getFullYear()}年`
  return otherYear + monthDayOf(date)
}

/* ---------- all scenes ---------- */

const sceneRowHtml = ({ town, show }: Visit, scene: CityScene) => {
  const place = placeOf(town, scene.placeId)
  // For a scene without messages the index is -1, which gives undefined; the row then shows its
  // fixed text for a quiet meeting.
  const last = scene.messages[scene.messages.length - 1]
  const isOpen = scene.status === 'active'
  return html`
    <button class="ct-met" data-scene=${scene.id} @click=${() => show('scene', scene.id)}>
      <span class="ct-window" style=${spotOf(place)}>${isOpen ? html`<i class="alive"></i>` : nothing}</span>
      <span class="ct-met-text">
        <span class="small figures">${isOpen ? '正在这里' : '已收好'} · ${clockText(scene.createdAt)}</span>
        <b class="cut">${place.name}</b>
        <span class="small cut">${scene.participants.map((id) => personOf(town, id).name).join('、')}</span>
        <span class="voice ct-met-last">${last?.content ?? '安静的碰面'}</span>
      </span>
    </button>
  `
}

const emptyHtml = ({ openMap }: Visit) => html`
  <div class="empty-state">
    ${drawingHtml(
      150,
      svg`<circle cx="214" cy="44" r="36" fill="var(--t-lamp)" opacity=".25" />`,
      svg`<path d="M1 140h348M214 140V54M205 54h18l-4-18h-10zM92 140v-24m60 24v-24M84 116h76M88 104h68" />`,
    )}
    <p>还没有相遇。去小城走走吧。</p>
    <button class="button quiet" @click=${() => openMap()}>在地图上看看</button>
  </div>
`

/**
 * Groups the scenes by local day. A Map keeps the order in which its keys were first set, so
 * feeding it scenes from newest to oldest also puts the days in that order, and index 0 below is
 * the latest day.
 */
export const archiveHtml = (visit: Visit) => {
  const days = new Map<string, CityScene[]>()
  // The spread makes a copy, as reverse and sort would otherwise reorder the snapshot itself.
  // Sorting is stable, so reversing first decides ties: of two scenes with the same createdAt, the
  // one later in the snapshot comes first.
  for (const scene of [...visit.town.scenes].reverse().sort((a, b) => b.createdAt - a.createdAt)) {
    const day = localToday(scene.createdAt)
    // Setting a day that is already there keeps its place in the Map, so a growing group does not
    // move.
    days.set(day, [...(days.get(day) ?? []), scene])
  }
  // The latest day is open and filled at once; another day has an empty body until `unfolded`
  // holds it. Its heading still counts right, because the number comes from the whole group and
  // not from the rows drawn. A day enters the Map together with a scene, so `scenes[0]` exists.
  // lit-html touches `open` only when the bound value changes, so a day folded by hand stays
  // folded through redraws; when a newer day arrives, the former first one goes from true to false
  // and folds.
  return html`
    <p class="note">相遇按日期和地点收在这里，不会创建常驻群聊。</p>
    ${days.size ? nothing : emptyHtml(visit)}
    ${repeat(
      days,
      ([day]) => day,
      ([day, scenes], at) => html`
        <details ?open=${at === 0}>
          <summary class="section figures" @click=${() => visit.unfold(day)}>${dayText(scenes[0]!.createdAt)} · ${scenes.length} 场</summary>
          <div>${repeat(
            at === 0 || visit.unfolded.has(day) ? scenes : [],
            ({ id }) => id,
            (scene) => sceneRowHtml(visit, scene),
          )}</div>
        </details>
      `,
    )}
    <button class="row opens ct-to-settings" @click=${() => visit.show('settings')}>${icon('heart')}<span class="text">正宫与偶遇设置</span></button>
  `
}

/* ---------- one scene ---------- */

const lineHtml = (town: CitySnapshot, { speaker, name, content, at }: SceneMessage) => html`
  <li class=${speaker === 'user' ? 'ct-line ct-mine' : 'ct-line'}>
    ${faceHtml({ ...personOf(town, speaker), name })}
    <div>
      <p class="small figures">${name} · ${clockText(at)}</p>
      <p class="ct-said">${content}</p>
    </div>
  </li>
`

/**
 * Draws one of the scene's participants. Whoever is listed there but no longer among `members` has
 * left and is marked as gone.
 */
const memberHtml = (town: CitySnapshot, { members, status }: CityScene, id: string) => {
  const person = personOf(town, id)
  const isGone = !members.includes(id)
  // The words for having left appear only while the scene is active. In a closed scene the class
  // alone tells the two groups apart.
  return html`<li class=${isGone ? 'ct-gone' : ''}>${faceHtml(person)}<span class="cut">${person.name}</span>${isGone && status === 'active' ? html`<span class="ct-left"> · 已离开</span>` : nothing}</li>`
}

/** The field with its button. */
export const keepInSight = (field: Element): void => field.closest('.ct-speak')?.scrollIntoView({ block: 'nearest' })

/**
 * Offers the field to a user who is present, and otherwise a note on how to join. sceneHtml calls
 * it for active scenes only.
 */
const speakHtml = ({ say, sceneId, drafts }: Visit, isHere: boolean) => {
  const typed = ({ target }: Event) => {
    const field = target as HTMLTextAreaElement
    // Stored on every keystroke, because the next redraw fills the field from the draft and would
    // otherwise bring back older text.
    drafts.set(sceneId, field.value)
    fitHeight(field)
    // Comes after fitHeight so that scrolling works with the field's new height and the button
    // below it stays visible too.
    keepInSight(field)
  }
  // `live` compares the draft with what the field really holds, not with the value last rendered.
  // If the last render wrote an empty draft, the user typed "hi" and the draft was then emptied
  // again, a plain binding would see no change and leave "hi" standing.
  return isHere
    ? html`
        <form class="ct-speak" @submit=${say}>
          <textarea class="input" name="scene-message" rows="1" maxlength="1000" required .value=${live(drafts.get(sceneId))} @input=${typed}
            aria-label="你想对在场的人说什么？" placeholder="你想对在场的人说什么？"></textarea>
          <button class="button">说一句</button>
        </form>`
    : html`<p class="note ct-outside">去这个地点主动打卡后，才能加入现场。</p>`
}

/**
 * Presence is judged in two ways here: `participants` tells whether the user was ever in the
 * scene, `members` whether they are in it now. A user who came and left gets no remark about
 * having been absent, but cannot speak either.
 */
export const sceneHtml = (visit: Visit, scene: CityScene) => {
  const { town, voiceOn } = visit
  // Decides the status word, the buttons to go on or put away, and whether speakHtml is drawn. The
  // voice button stays for closed scenes as well.
  const isOpen = scene.status === 'active'
  const wasThere = scene.participants.includes('user')
  // An error is shown in addition to the messages, not in their place. `memorySkipped` may be
  // absent, and of its content only the question whether it has any key matters: one entry is
  // enough for the note about full memories.
  return html`
    <ul class="ct-members">${repeat(
      scene.participants,
      (id) => id,
      (id) => memberHtml(town, scene, id),
    )}</ul>
    <p class="small figures">
      ${dayText(scene.createdAt)} ${clockText(scene.createdAt)} · ${isOpen ? '临时现场' : '已收好'}${
        wasThere ? '' : ' · 你未在场，这是他们的相遇记录'
      }。每个人只记住实际在场听到的内容。
    </p>
    <ol class="ct-lines">
      ${repeat(
        scene.messages,
        ({ id }) => id,
        (line) => lineHtml(town, line),
      )}
      ${scene.messages.length ? nothing : html`<li class="note ct-silence">他们在这里碰面了，正在等第一句话。</li>`}
    </ol>
    ${scene.error ? html`<p class="told">${scene.error}</p>` : nothing}
    ${
      Object.keys(scene.memorySkipped ?? {}).length
        ? html`<p class="told">部分角色的长期记忆已满；完整现场记录仍保留在这里。</p>`
        : nothing
    }
    <div class="ct-controls">
      <button class="button slim quiet" aria-pressed=${voiceOn} @click=${visit.toggleVoice}>${icon('waves')}${voiceOn ? '停止现场语音' : '轮流听现场'}</button>
      ${
        isOpen
          ? html`
              <button class="button slim quiet" @click=${visit.goOn}>让他们继续聊</button>
              <button class="button slim quiet" @click=${visit.putAway}>结束并收好</button>`
          : nothing
      }
    </div>
    <p class="small ct-voices-note">声音使用各自已配置的 MiniMax / ElevenLabs 音色，依次播放；未配置的角色保留文字。</p>
    ${isOpen ? speakHtml(visit, scene.members.includes('user')) : nothing}
    <button class="ct-link ct-to-map" @click=${() => visit.openMap(scene.placeId)}>在地图上看看 <span class="sign">↗${icon('arrow')}</span></button>
  `
}

/* ---------- who may know what ---------- */

export const settingsHtml = (visit: Visit) => {
  const { partner, people, trackingRequests, socialEnabled } = visit.town
  // The user is listed among the people too and must not be offered as their own partner.
  const roles = people.filter(({ id }) => id !== 'user')
  // Undefined when no partner is set or the stored id fits none of the roles. The select then
  // falls back to its unset option, and the tracking card asks for a choice first.
  const chosen = roles.find(({ id }) => id === partner.actorId)
  // Requests from anyone but the present partner stay hidden, even while pending. The cards below
  // rely on this when they read `chosen!.name`: a request naming an actor gets through only if
  // `chosen` was found.
  const requests = trackingRequests.filter(({ status, actorId }) => status === 'pending' && actorId === chosen?.id)
  // Choosing a partner and granting tracking are separate steps: the form goes to savePartner,
  // while the request cards and the switch go to `grant`.
  return html`
    <p class="note">正宫由你明确设置。只有你同意，TA 才能查看授权之后的新虚拟打卡；不会读取真实定位，也不会补看过去的私密足迹。</p>
    ${repeat(
      requests,
      ({ id }) => id,
      ({ id, note }) => html`
        <div class="card">
          <h2 class="title">${chosen!.name}正在向你申请</h2>
          <p class="voice">${note}</p>
          <div class="actions">
            <button class="button quiet" @click=${() => visit.grant(false, id)}>暂不授权</button>
            <button class="button" @click=${() => visit.grant(true, id)}>同意授权</button>
          </div>
        </div>
      `,
    )}
    <form class="card" @submit=${visit.savePartner}>
      <label class="field"><span class="label">我的正宫</span>
        <select class="input" name="partner">
          <option value="" ?selected=${!chosen}>暂不设置</option>
          ${roles.map(({ id, name }) => html`<option value=${id} ?selected=${id === chosen?.id}>${name}</option>`)}
        </select>
      </label>
      <button class="button quiet wide">保存正宫</button>
    </form>
    <div class="card">
      <h2 class="title">虚拟轨迹授权 · ${partner.tracking ? '已开启' : '未开启'}</h2>
      ${
        chosen
          ? html`
              <p class="note">${
                partner.tracking
                  ? `${chosen.name}可以看到本次授权后的新打卡。撤销后停止提供新轨迹，已听到的内容无法收回。`
                  : '还不能查看你的私密轨迹。你可以拒绝，也能随时撤销。'
              }</p>
              <button class="button quiet wide" @click=${() => visit.grant(!partner.tracking)}>${
                partner.tracking ? '撤销轨迹授权' : '同意从现在起分享虚拟轨迹'
              }</button>`
          : html`<p class="note">先选择正宫；选择本身不会授权。</p>`
      }
    </div>
    <div class="card">
      <h2 class="title">自然偶遇 · ${socialEnabled ? '开启' : '关闭'}</h2>
      <p class="note">同地点的角色可以自然开口。公开打卡会逐个通知有模型配置、未休眠的角色，他们可以选择赶来。私密打卡只会通知已获授权的正宫；同地点的人可以自然看见彼此。会使用各角色的模型，App 关闭期间不生成对话。</p>
      <button class="button quiet wide" @click=${() => visit.switchEncounters(!socialEnabled)}>${socialEnabled ? '暂停自然偶遇' : '开启自然偶遇'}</button>
    </div>
  `
}
