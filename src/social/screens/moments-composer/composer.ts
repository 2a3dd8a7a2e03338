/*
 * Builds the panel in which the user writes a new moment: words, pictures, roles to hide it from
 * and an audience. State lives in the closure and the words in the textarea itself; handlers
 * change them, save the draft and call `draw`, after which `html` reads the state again. The first
 * opening takes back what an earlier page left unsent. Posting collects pictures, words and
 * audience in that order, hands them to the agent, and empties the panel only once that has
 * succeeded.
 */
import { html, nothing } from 'lit-html'
import { listOf, recordOf } from '#src/runtime/basics/value-rules'
import { agent } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import { fitHeight } from '#src/ui/controls/growing-field'
import { isEnter } from '#src/ui/controls/keys'
import { selectElement } from '#src/ui/elements'
import { icon } from '#src/ui/icons/icon'
import { showToast } from '#src/ui/overlays/toast'
import { draftPlace, USER } from '#src/ui/stored/drafts'
import { unsentIn } from '#src/ui/stored/unsent'
import { MAX_MOMENT_CHARS } from '../../moments/moment-rules'
import type { People } from '../moments/people'
import { focusAtEnd, openMentionPicker } from '../moments/sheets'
import { createAudience } from './audience'
import { createPictures } from './pictures'
import './composer.css'

const HIDE_NOTE = '勾选的角色看不到你即将发的这一条动态，也不会被叫来评论；只影响这一条，不影响以后发的。'

const NOBODY_CHOSEN = '没有选到给谁看，这条只留在这台手机上'

/**
 * Looked up at each call. The `!` makes it a rule that callers run only while the panel is
 * rendered.
 */
const field = () => selectElement<HTMLTextAreaElement>('#mp-post-input')!

const unsent = unsentIn(draftPlace(USER, 'moment'))
/** Who may see it: words that come back must not reach anybody else. */
const readers = draftPlace(USER, 'moment readers')

/**
 * Shallow copies that carry the author under `role` as well, which is the form `resume` hands to
 * `takeBack`.
 */
const ownMoments = () =>
  agent()
    .listMoments()
    .map((moment) => ({ ...moment, role: moment.authorId }))

/** The panel is only ever hidden, so what was written waits in it until it is posted. */
export const createComposer = (draw: () => void, hideParticipants: () => void) => {
  // Stores the hidden roles and the audience only once there are words or a picture; before that
  // `keep` gets false instead of a record. It asks `unsent`, not the textarea, so new words must
  // be kept before this runs.
  const keepReaders = () => {
    const isBegun = unsent.words() || !pictures.isEmpty()
    readers.keep(isBegun && { hiddenIds: [...composerHiddenIds], ...audience.chosen() })
  }
  const changed = () => {
    keepReaders()
    draw()
  }
  // `changed` reads `audience` and `composerHiddenIds`, which are declared further down. Neither
  // factory may call it while it is being created, or it would meet constants that have no value
  // yet.
  const pictures = createPictures(changed)
  const audience = createAudience(changed)
  const composerHiddenIds = new Set<string>()
  let isOpen = false
  let showsHidePanel = false
  let isPosting = false
  let isResumed = false

  /** What the last page left behind. */
  const resume = () => {
    if (isResumed) return
    // One run per composer. At later openings the hidden panel still holds its words and choices,
    // and a second run would write over them.
    isResumed = true
    const waits = unsent.takeBack(ownMoments())
    field().value = unsent.words()
    // Clearing also empties the stored pictures, so none turn up later without the words they
    // belonged to.
    if (!waits) return pictures.clear()
    const kept = recordOf(readers.read())
    // The hidden roles return before the pictures do, because `pictures.resume` ends in `changed`,
    // which writes the current set over the stored one.
    for (const roleId of listOf<string>(kept.hiddenIds)) composerHiddenIds.add(roleId)
    audience.choose(kept)
    void pictures.resume()
  }

  const close = () => {
    isOpen = false
    showsHidePanel = false
  }

  const postMomentFromComposer = async () => {
    // Enter and the button both lead here. The flag is set before the first wait, so a quick
    // second press cannot post twice.
    if (isPosting) return
    isPosting = true
    draw()
    await attempt(async () => {
      const images = await pictures.chosen()
      // Read after the wait for pictures. Words of nothing but spaces become empty, and without a
      // picture the post then stops here with the panel still open.
      const text = field().value.trim()
      if (!text && !images.length) return
      const endSending = unsent.beginSending(text)
      try {
        // Pictures stay on the phone, whoever is chosen.
        const chosen = images.length ? null : await audience.composerAudience()
        await agent().postUserMoment(text, images, [...composerHiddenIds], null, chosen)
        // With pictures `chosen` is null whatever was picked, so the note is kept for posts of
        // words alone.
        if (agent().serverMomentsEnabled() && !chosen && !images.length) showToast(NOBODY_CHOSEN)
      } catch (error) {
        // Keeps the trimmed words as a draft and throws on, which skips the clearing below: field,
        // hidden roles and pictures stay for another try.
        unsent.keepWords(text)
        throw error
      } finally {
        endSending()
      }
      // The template does not bind the textarea's value, so it has to be emptied by hand.
      field().value = ''
      composerHiddenIds.clear()
      audience.forgetPublic()
      close()
      // Last of the resets, because it calls `changed`: the readers are saved and the panel is
      // drawn with the hidden roles already cleared.
      pictures.clear()
    }, '发布失败')
    // Also reached after the early return for an empty post, so the controls unlock again.
    isPosting = false
    draw()
  }

  const typed = () => {
    fitHeight(field())
    // Must come before `keepReaders`. The other way round, the first letter typed would still
    // count as an empty draft and the readers would not be stored with it.
    unsent.keepWords(field().value)
    keepReaders()
  }

  const postOnEnter = (event: KeyboardEvent) => {
    if (!isEnter(event)) return
    // Keeps the line break of this key press out of the textarea.
    event.preventDefault()
    void postMomentFromComposer()
  }

  const toggleHidePanel = () => {
    showsHidePanel = !showsHidePanel
    hideParticipants()
    draw()
  }

  const toggleHidden = (roleId: string) => {
    // `delete` answers false when the id was not in the set, and only then is it added; one call
    // thus flips either state.
    if (!composerHiddenIds.delete(roleId)) composerHiddenIds.add(roleId)
    changed()
  }

  /** False when it was not open. */
  const putAway = (): boolean => {
    if (!isOpen) return false
    close()
    draw()
    return true
  }

  const hidePanelHtml = (people: People) => {
    const rows = agent()
      .listMomentParticipants()
      .map(
        ({ id, name }) => html`
          <label class="row mp-person">
            ${people.momentAvatarHtml(id, name)}<span class="text cut">${name}</span>
            <span class="small">TA看不到这条</span>
            <input
              type="checkbox"
              class="switch"
              .checked=${composerHiddenIds.has(id)}
              ?disabled=${isPosting}
              @change=${() => toggleHidden(id)}
            />
          </label>
        `,
      )
    return html`
      <div id="mp-hide-panel">
        ${rows.length ? rows : html`<p class="note">还没有别的角色</p>`}
        <p class="small">${HIDE_NOTE}</p>
      </div>
    `
  }

  return {
    close,
    putAway,
    isOpen: () => isOpen,

    // Draws first, since a field inside a hidden panel can be neither measured nor focused.
    // Nothing here is awaited, so focus and file picker still happen within the user's tap.
    openComposer(withPicker: boolean) {
      isOpen = true
      draw()
      resume()
      audience.loadTargets()
      fitHeight(field())
      // Within the tap, or an iPhone brings no keyboard.
      focusAtEnd(field())
      if (withPicker) pictures.pick()
    },

    // The textarea gets no value from here, so a redraw leaves what is being typed alone.
    html: (people: People) => html`
      <section class="mp-panel" id="mp-compose-panel" ?hidden=${!isOpen} aria-busy=${isPosting}>
        <textarea
          id="mp-post-input"
          aria-label="这一刻的想法"
          placeholder="这一刻的想法…"
          enterkeyhint="send"
          maxlength=${MAX_MOMENT_CHARS}
          ?readonly=${isPosting}
          @input=${typed}
          @keydown=${postOnEnter}
        ></textarea>
        ${pictures.html()}
        <div class="mp-tools">
          <button class="chip" ?disabled=${isPosting} @click=${() => openMentionPicker(field())}>@ 提及</button>
          <button class="chip" ?disabled=${isPosting} @click=${pictures.pick}>${icon('image')}图片</button>
          <button
            class="chip ${composerHiddenIds.size ? 'on' : ''}"
            id="mp-post-hide"
            title="选择这条动态谁看不到"
            aria-expanded=${showsHidePanel}
            @click=${toggleHidePanel}
          >${icon('eye')}谁可以看</button>
        </div>
        ${agent().serverMomentsEnabled() ? html`<p class="small mp-tools">「谁可以看」管角色，「可见范围」管好友。</p>` : nothing}
        ${showsHidePanel ? hidePanelHtml(people) : nothing} ${audience.html(!pictures.isEmpty())}
        <div class="mp-compose-end">
          <button class="button slim plain" @click=${putAway}>收起</button>
          <button class="button slim" id="mp-post-btn" ?disabled=${isPosting} @click=${postMomentFromComposer}>发布</button>
        </div>
      </section>
    `,
  }
}
