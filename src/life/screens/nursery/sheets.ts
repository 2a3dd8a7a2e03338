/*
 * Opens the sheets that lie over the nursery: care, toys, wardrobe, growth, album and care log. A
 * touched object is looked up in a table that leads to its sheet. Changes go through the visit,
 * which does the work, loads the home afresh into the same visit object and only then runs the
 * follow-up, such as closing the sheet or showing another. Bodies given as functions read the
 * visit whenever they are called, while bodies given as finished templates keep what they were
 * opened with.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { textOf } from '#src/runtime/basics/value-rules'
import { agent } from '#src/ui/agent'
import { icon } from '#src/ui/icons/icon'
import { formatDateTime } from '#src/ui/text/dates'
import { BABY_STAGES } from '../../baby-rules'
import type { CareAction } from '../../nursery/event-rules'
import { babyAgeDays } from '../../nursery/growth-rules'
import type { BabyEvent, NurseryState } from '../../types'
import { CARE_ICONS, needsHtml } from '../baby/needs'
import { NURSERY_OUTFITS, outfitHtml } from '../baby/sprites'
import type { NurseryVisit } from './nursery-visit'
import {
  babyMoodLine,
  NURSERY_CARE_WORDS,
  NURSERY_MILESTONE_WORDS,
  NURSERY_STAGE_WORDS,
  type NurseryObject,
  nurseryEventLabel,
} from './nursery-words'
import { NURSERY_TOYS, type Toy, toyHtml } from './toys'

/** What the baby says to the care it was just given, else how it is. */
const moodHtml = ({ baby, answer }: NurseryVisit) => html`<p class="is-mood">${answer?.words ?? babyMoodLine(baby)}</p>`

/**
 * The visit's care is passed on bare, which works because it reaches the visit by closure and not
 * through this. No closing of the sheet goes with it, so the mood line here can show the answer.
 */
export const showCareSheet = (visit: NurseryVisit): void =>
  visit.space.sheet(
    '照顾一下',
    () => html`
      ${moodHtml(visit)} ${needsHtml(visit.baby, NURSERY_CARE_WORDS, visit.care)}
      <p class="small">照顾和小动作在本地完成，不调用聊天模型。</p>
    `,
  )

/** The sheet makes way, so that one sees the baby answer. */
const careAndWatch = (visit: NurseryVisit, action: CareAction, toy?: Toy) =>
  visit.care(action, toy, visit.space.closeSheet)

/**
 * The button closes the sheet not at the click but once the care is stored and the home reloaded.
 * If the care fails, that step is not reached.
 */
const showOneCare = (visit: NurseryVisit, action: CareAction) =>
  visit.space.sheet(
    NURSERY_CARE_WORDS[action],
    () => html`
      ${moodHtml(visit)}
      <div class="actions">
        <button class="button" data-care=${action} @click=${() => careAndWatch(visit, action)}>
          ${icon(CARE_ICONS[action])}${NURSERY_CARE_WORDS[action]}
        </button>
      </div>
    `,
  )

/**
 * Choosing a toy is already playing with it: the care stores the toy first, then records the play,
 * and the baby is shown with the toy read back from the nursery.
 */
const showToySheet = (visit: NurseryVisit) =>
  visit.space.sheet(
    '挑一个玩具',
    () => html`
      <div class="is-toys">
        ${(Object.keys(NURSERY_TOYS) as Toy[]).map(
          (toy) => html`
            <button class="row" data-toy=${toy} @click=${() => careAndWatch(visit, 'play', toy)}>
              ${toyHtml(toy)}
              <span class="text"><span>${NURSERY_TOYS[toy].name}</span><span class="note">${NURSERY_TOYS[toy].line}</span></span>
            </button>
          `,
        )}
      </div>
    `,
  )

export const showWardrobeSheet = (visit: NurseryVisit): void => {
  // Object.entries gives its keys as plain strings, so the cast restores the outfit type that
  // saving needs.
  const outfits = Object.entries(NURSERY_OUTFITS) as [NurseryState['outfit'], string][]
  // No follow-up is passed to the change, so the sheet stays open for trying on another outfit.
  // The pressed button is found from visit.nursery, which the reload replaces.
  visit.space.sheet(
    '宝宝的衣柜',
    () => html`
      <div class="is-outfits">
        ${outfits.map(
          ([outfit, name]) => html`
            <button
              data-outfit=${outfit}
              aria-pressed=${outfit === visit.nursery.outfit}
              @click=${() => visit.change(() => agent().saveNursery!(visit.baby.id, { outfit }))}
            >
              ${outfitHtml(outfit)}${name}
            </button>
          `,
        )}
      </div>
      <p class="small">三套衣服都可以直接穿，换衣服不会影响成长。</p>
    `,
  )
}

const showNextStage = (visit: NurseryVisit) => {
  // Taken when the sheet opens, so the request names the stage the user was asked about even if
  // the visit is reloaded meanwhile.
  const { stage } = visit.nursery
  // Sends the stage being left, not the one to come. The growth sheet opens after the reload and
  // so speaks of the new stage.
  const grow = () =>
    visit.change(
      () => agent().advanceNurseryStage!(visit.baby.id, stage),
      () => showGrowthSheet(visit),
    )
  visit.space.sheet(
    '一起迎接新的阶段',
    html`
      <p class="is-words">确认后会进入下一个成长阶段，原来的照片与记录都会保留。暂时舍不得，也可以继续留在现在。</p>
      <div class="actions"><button class="button" @click=${grow}>确认，让宝宝长大一点</button></div>
    `,
  )
}

export const showGrowthSheet = (visit: NurseryVisit): void =>
  visit.space.sheet('慢慢长大', () => {
    // Read inside the body and not outside it, because a change replaces visit.nursery as a whole
    // and an earlier copy would go stale.
    const { stage, hold, transitions } = visit.nursery
    // The last stage has no successor: the index after it yields undefined, and a note takes the
    // place of the button.
    const next = BABY_STAGES[BABY_STAGES.indexOf(stage) + 1]
    // Saves the opposite of what this draw shows: with hold on, the button offers to go on and
    // stores false.
    const toggleHold = () => visit.change(() => agent().saveNursery!(visit.baby.id, { hold: !hold }))
    return html`
      <p class="is-mood">现在是「${NURSERY_STAGE_WORDS[stage]}」。来到这个家 ${babyAgeDays(visit.baby, Date.now())} 天了。</p>
      <p class="note">成长阶段由你确认。长时间没打开也不会突然跳过几个阶段，照顾不需要每天打卡。</p>
      <div class="is-steps">
        ${
          next
            ? html`<button class="button wide" @click=${() => showNextStage(visit)}>准备好迎接「${NURSERY_STAGE_WORDS[next]}」</button>`
            : html`<p class="note">可以一直在这里，继续记录每一天。</p>`
        }
        <button class="button wide quiet" @click=${toggleHold}>${hold ? '继续这个阶段的小成长' : '停留在这个阶段'}</button>
      </div>
      ${transitions.map(
        ({ stage: reached, at }) => html`
          <p class="baby-entry"><span class="small figures">${formatDateTime(at)}</span><span>一起迎来了${NURSERY_STAGE_WORDS[reached]}</span></p>
        `,
      )}
    `
  })

const entryHtml = (date: string, label: string, words = '') => html`
  <div class="baby-entry">
    <p class="small figures">${date}</p>
    <p>${label}</p>
    ${words ? html`<p class="voice">${words}</p>` : nothing}
  </div>
`

/** What the log has forgotten by now, the baby itself still knows. */
const albumHtml = ({ baby, album, nursery, coParent }: NurseryVisit): TemplateResult[] => {
  // An event that was kept appears once, as the keepsake with its note, and is left out of the
  // ordinary entries.
  const kept = new Set(nursery.keepsakes.map(({ eventId }) => eventId))
  const events = album
    .filter(({ id }) => !kept.has(id))
    .map((event) =>
      entryHtml(formatDateTime(event.occurredAt), nurseryEventLabel(event, coParent), textOf(event.payload.note)),
    )
  // Built from the whole album and not from the filtered events, so a milestone that became a
  // keepsake is not listed again as a bare flag. Events without a flag add undefined, which
  // matches no name.
  const told = new Set(album.map(({ payload }) => payload.flag))
  // With first_smile and rolls_over true, first_word false and only first_smile told in the album,
  // this leaves rolls_over alone.
  const reached = Object.keys(baby.milestoneFlags).filter((flag) => baby.milestoneFlags[flag] && !told.has(flag))
  // The birth is looked for in the whole album too, so a birth kept as a keepsake gets no second
  // entry. Otherwise the baby's own birth time fills in.
  if (!album.some(({ type }) => type === 'BABY_CREATED'))
    events.push(entryHtml(formatDateTime(baby.bornAt), '来到这个家'))
  // The order is by kind and not by date: events first, then milestones known only by their flag
  // and thus undated, then keepsakes.
  return [
    ...events,
    ...reached.map((flag) => entryHtml('已经达成', NURSERY_MILESTONE_WORDS[flag] ?? '成长的一刻')),
    ...nursery.keepsakes.map((keepsake) =>
      entryHtml(
        formatDateTime(keepsake.at),
        nurseryEventLabel(keepsake, coParent),
        keepsake.note || '一起收好的时刻。',
      ),
    ),
  ]
}

export const showAlbumSheet = (visit: NurseryVisit): void =>
  visit.space.sheet(
    '宝宝的成长册',
    () => html`
      <p class="note">收好真实发生的小片段。普通照顾流水放在「照顾记录」里。</p>
      ${albumHtml(visit)}
      ${visit.nursery.keepsakes.length ? nothing : html`<p class="note">还没有收藏，照顾之后可以把喜欢的一刻留下。</p>`}
      <button class="button wide quiet" @click=${() => showCareLogSheet(visit)}>看看照顾记录</button>
    `,
  )

const showKeepsakeForm = (visit: NurseryVisit, { id }: BabyEvent) => {
  const keep = (event: Event) => {
    // Without this the browser would submit the form itself and load a page over the app.
    event.preventDefault()
    // An empty note is accepted; the album puts a standard line in its place.
    const note = String(new FormData(event.target as HTMLFormElement).get('note') ?? '')
    // The album is shown only after the reload, since it reads the keepsakes from the visit.
    void visit.change(
      () => agent().saveBabyKeepsake!(visit.baby.id, id, note),
      () => showAlbumSheet(visit),
    )
  }
  visit.space.sheet(
    '留住这一刻',
    html`
      <form @submit=${keep}>
        <label class="field">
          <span class="label">写一句留言</span>
          <textarea class="input" name="note" maxlength="300" placeholder="今天的小小幸福"></textarea>
        </label>
        <div class="actions"><button class="button">收进成长册</button></div>
      </form>
    `,
  )
}

/**
 * Lists visit.events, while the album draws on visit.album. Each entry can be turned into a
 * keepsake by its event id.
 */
const showCareLogSheet = (visit: NurseryVisit) =>
  visit.space.sheet(
    '我们一起照顾',
    () => html`
      <p class="note">你和${visit.coParent}的小日常。</p>
      ${visit.events.map(
        (event) => html`
          <div class="baby-entry is-kept">
            <p class="small figures">${formatDateTime(event.occurredAt)}</p>
            <p>${nurseryEventLabel(event, visit.coParent)}</p>
            <button class="button slim quiet" @click=${() => showKeepsakeForm(visit, event)}>留进成长册</button>
          </div>
        `,
      )}
      ${visit.events.length ? nothing : html`<p class="note">还没有照顾记录。</p>`}
    `,
  )

/**
 * The record type demands an entry for each object. The table must stay below the sheets it names
 * directly: they are constants, and reading one before its definition would throw while the module
 * loads.
 */
const OBJECTS: Record<NurseryObject, (visit: NurseryVisit) => unknown> = {
  sleep: (visit) => showOneCare(visit, 'sleep'),
  feed: (visit) => showOneCare(visit, 'feed'),
  clean: (visit) => showOneCare(visit, 'clean'),
  toys: showToySheet,
  album: showAlbumSheet,
  family: showCareLogSheet,
  growth: showGrowthSheet,
}

export const touchNurseryObject = (visit: NurseryVisit, object: NurseryObject) => OBJECTS[object](visit)
