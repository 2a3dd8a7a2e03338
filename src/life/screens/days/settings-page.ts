/*
 * Lets the user edit how the active role lives, and saves it. The inputs themselves hold what is
 * being typed: `fill` writes the stored values into them, `read` collects them, and `filled`
 * remembers the state after filling so that changes can be noticed. `draw` must come before the
 * first `fill`, because the inputs have to exist. Saving stores the values, fills the form afresh
 * and then tells the caller; a failure leaves the typed text in place.
 */
import { html, render } from 'lit-html'
import { messageOf } from '#src/runtime/basics/value-rules'
import { agent } from '#src/ui/agent'
import { createFieldKeeper } from '#src/ui/controls/field-keeper'
import { selectElement } from '#src/ui/elements'
import { askToLeave } from '#src/ui/overlays/form-overlay'
import { hideOverlay, isOverlayShown } from '#src/ui/overlays/overlays'
import { pages } from '#src/ui/pages'
import { phone } from '#src/ui/phone'
import { isAndroid, isNativeApp } from '#src/ui/web-view/platform'
import { normalizeClockText } from '../../pages/archive-rules'
import type { WorldProfile, WorldSettings } from '../../types'
import { activeRoleName, headHtml, showPage } from './page-parts'
import { settingsFieldsHtml } from './settings-fields'

const ID = 'world-page'

const heroHtml = () =>
  isNativeApp()
    ? html`
        <div class="life-view"></div>
        <p class="say"><span class="sign">✧</span>让日子有自己的节奏</p>
        <p class="note">写下他的习惯，也留些随心而过的空白。以后想调整，随时回来。</p>
      `
    : html`
        <p class="small">A LIFE OF THEIR OWN</p>
        <p class="say">不是等你出现，TA 也在过自己的一天。</p>
        <p class="note">
          只读取已经保存在 Vemo 里的真实聊天和共同日历。关闭 App 期间错过的归档，会在下次打开时补上；阅读归档不会变成逐时段流水账。
        </p>
      `

/**
 * The status, the saving flag and the submit handler come from outside; field values are not among
 * them, as the inputs keep those.
 */
const pageHtml = (status: string, saving: boolean, save: (event: Event) => void) => {
  const line = isNativeApp()
    ? '留一点空间，过自己的日子'
    : `${activeRoleName() || '这个角色'}的独立生活 · 只保存在此设备`
  const other = html`
    <button class="button slim quiet" type="button" id="world-open-archive" @click=${() => pages.openWorldArchive()}>
      ${isNativeApp() ? '看看手账' : '查看归档'}
    </button>
  `
  return html`
    ${headHtml({
      backId: 'world-close',
      title: isNativeApp() ? '生活档案' : '角色生活设置',
      line: html`<p class="small cut" id="world-role-copy">${line}</p>`,
      other,
    })}
    <form id="world-form" novalidate @submit=${save}>
      <div class="form">
        <div class="life-hero">${heroHtml()}</div>
        ${settingsFieldsHtml()}
      </div>
      <footer class="composer save">
        <p class="note" id="world-status" role="status">${status}</p>
        <button class="button wide" id="world-save" ?disabled=${saving}>${isNativeApp() ? '收好这些习惯' : '保存角色生活设置'}</button>
      </footer>
    </form>
  `
}

/** What the form holds, by the names of its fields. */
interface Values extends Omit<WorldSettings & WorldProfile, 'interests'> {
  /**
   * Here the interests are the one line of text in the field; `store` splits it and `fill` joins
   * it.
   */
  interests: string
  androidWorldAutonomy: boolean
}

/** How the active role lives, and what the app makes of it. `saved` runs when a change has come into force. */
export const createSettingsPage = (saved: () => void) => {
  const page = selectElement(`#${ID}`)!
  const unsaved = createFieldKeeper(page)
  // The role the form was filled for. Saving goes to this one, even if another has become active
  // since.
  let roleId = ''
  /** What the form held when it was filled. */
  let filled = ''
  let status = ''
  let saving = false

  const fields = () => [...page.querySelectorAll<HTMLInputElement>('#world-form [name]')]

  // Clock fields are normalized here as well, since submitting with Enter need not blur the field
  // first. Of a group of radios only the checked one leaves a value.
  const read = (): Values => {
    const values: Record<string, unknown> = {}
    for (const { type, name, value, checked, inputMode, placeholder } of fields()) {
      if (type === 'checkbox') values[name] = checked
      else if (type !== 'radio') values[name] = inputMode === 'numeric' ? normalizeClockText(value, placeholder) : value
      else if (checked) values[name] = value
    }
    return values as unknown as Values
  }
  // Compares the text of two readings. Both follow the order of the inputs in the document, so
  // equal values give equal text.
  const isChanged = () => JSON.stringify(read()) !== filled

  const fill = () => {
    const { activeProfileId, character } = agent().getSettings()
    // The role's profile is spread last and wins where names meet. Autonomy counts as on unless it
    // is stored as false.
    const values: Values = {
      ...agent().getWorldSettings(),
      ...character.worldProfile,
      interests: character.worldProfile.interests.join('、'),
      androidWorldAutonomy: character.androidWorldAutonomy !== false,
    }
    for (const field of fields()) {
      const value = values[field.name as keyof Values]
      if (field.type === 'checkbox') field.checked = value === true
      else if (field.type === 'radio') field.checked = field.value === String(value)
      else field.value = String(value)
    }
    roleId = activeProfileId
    // Read back from the inputs, not taken from `values`, which also holds keys without a field
    // and would never compare equal.
    filled = JSON.stringify(read())
    unsaved.begin(roleId, 'life')
  }

  // lit updates the page in place and no input has its value bound, so a new status does not wipe
  // what was typed.
  const draw = () => render(pageHtml(status, saving, save), page)

  const store = async () => {
    const { androidWorldAutonomy, interests, timezone, ...values } = read()
    // Comes first, so the saves that follow meet the form's role as the active one.
    await agent().switchProfile(roleId)
    // The habits first: the settings may begin the first day at once, and it is made of them.
    if (isAndroid()) await agent().saveSettings({ character: { androidWorldAutonomy } })
    // Splits at both widths of comma and at the enumeration comma: '阅读、健身,散步' gives three
    // interests.
    await agent().saveWorldProfile({ ...values, interests: interests.split(/[，,、]/) }, roleId)
    // The phone may have come to another zone since. Only one that was typed holds.
    const isTyped = timezone !== JSON.parse(filled).timezone
    return agent().saveWorldSettings(isTyped ? { ...values, timezone } : values)
  }

  const save = async (event: Event) => {
    // Keeps the browser from submitting the form itself, which would load the page anew.
    event.preventDefault()
    saving = true
    status = '正在保存角色生活设置……'
    draw()
    try {
      const { enabled } = await store()
      status = enabled
        ? `已保存。到归档时间后会自动整理；也可以${isNativeApp() ? '看看手账' : '打开今日归档'}。`
        : '已保存。关闭时不会读取聊天或生成日程。'
      // Reached only after everything was stored. The draft is dropped and the form filled again,
      // so `isChanged` is false from here on; `saved` comes last and is not waited for.
      unsaved.drop()
      fill()
      saved()
    } catch (error) {
      status = messageOf(error) || '保存失败，请重试'
    }
    // Runs after success and failure alike, or the button would stay disabled.
    saving = false
    draw()
  }

  page.addEventListener('click', async (event) => {
    // With nothing changed, the click goes on to the usual closing.
    if (!(event.target as Element).closest('[data-close]') || !isChanged()) return
    // Must happen before the wait: once the handler has yielded, the click can no longer be
    // stopped. After a yes the page is therefore hidden by hand.
    event.preventDefault()
    if (!(await askToLeave())) return
    unsaved.drop()
    hideOverlay(ID)
  })
  // The role has changed its own plans; what the user is writing stays.
  phone().events.on('vemo-android-life-changed', () => isOverlayShown(ID) && !isChanged() && fill())

  return {
    draw,
    open(words = '') {
      status = words
      // Noted before anything is shown. A page already open below another keeps its typed text;
      // otherwise the form is drawn, filled and only then shown.
      const wasOpen = isOverlayShown(ID)
      draw()
      if (!wasOpen) fill()
      showPage(page, { ofRole: true })
    },
  }
}
