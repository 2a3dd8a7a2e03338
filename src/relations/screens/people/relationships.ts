/*
 * Lets the user edit the links between people as rows that hold two names, a type and a
 * background. Opening copies the stored links into `links`, the one array that the rows, the draft
 * and the save share. Inputs write straight into its objects, and the rows are rendered again
 * whenever a name, a type or the number of rows changes. Saving trims the rows, sorts out blank
 * and half-written ones and stores the rest as the whole new list.
 */
import { html, nothing, render } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { agent } from '#src/ui/agent'
import { selectElement } from '#src/ui/elements'
import { addMarkup } from '#src/ui/late-screen'
import { ask } from '#src/ui/overlays/dialog'
import { createFormOverlay } from '#src/ui/overlays/form-overlay'
import { showToast } from '#src/ui/overlays/toast'
import { pages } from '#src/ui/pages'
import { homeAvatarHtml, userFaceHtml } from '#src/ui/pictures/avatar'
import { draftPlace, USER } from '#src/ui/stored/drafts'
import type { RelationshipLink } from '../../types'
import markup from './relationships.html?raw'

/**
 * The spread makes a new object, so typing into a row cannot change the link object that the
 * settings hold.
 */
const trimmed = (link: RelationshipLink): RelationshipLink => ({
  ...link,
  left: link.left.trim(),
  type: link.type.trim(),
  right: link.right.trim(),
  background: link.background.trim(),
})

/**
 * The background may be missing. Spaces count as missing only once the link is trimmed, since ' '
 * is a truthy string.
 */
const isWhole = ({ left, type, right }: RelationshipLink): boolean => Boolean(left && type && right)
const isEmpty = ({ left, type, right, background }: RelationshipLink): boolean => !(left || type || right || background)

const dropUnfinished = (count: number): Promise<boolean | undefined> =>
  ask({
    title: `有 ${count} 条关系没写完`,
    note: '两个人的名字和他们的关系都写上，才会保存下来。',
    yes: '只保存写完的',
    no: '继续编辑',
  })

const nobody = html`<span class="avatar people-nobody"></span>`

export const createRelationshipEditor = () => {
  addMarkup(markup)
  const list = selectElement('#relationship-editor-list')!
  let links: RelationshipLink[] = []
  const draft = draftPlace(USER, 'relationships')

  /** The people of the app, by the names that links may use. */
  const people = () => {
    const { userProfile, profiles } = agent().getSettings()
    const user = { name: userProfile.name, avatar: userProfile.avatar, isUser: true }
    return [user, ...profiles.map(({ character: { name, avatar } }) => ({ name: name.trim(), avatar, isUser: false }))]
  }

  const faceOf = (name: string) => {
    // The user stands first in `people()`, so a role with the same name gets the user's face.
    const person = people().find((one) => one.name === name.trim())
    if (!name.trim()) return nobody
    if (person?.isUser) return userFaceHtml()
    return homeAvatarHtml(person?.avatar ?? '', name.trim())
  }

  const field = (link: RelationshipLink, part: keyof RelationshipLink, placeholder: string) => {
    // The value must be in the link before rendering, because the render binds `.value` back from
    // it and picks the faces by it.
    const write = ({ target }: Event) => {
      link[part] = (target as HTMLInputElement).value
      renderRelationshipEditor()
    }
    return html`<input
      class="people-${part}"
      aria-label=${placeholder}
      placeholder=${placeholder}
      list=${part === 'type' ? nothing : 'relationship-people'}
      autocomplete="off"
      .value=${link[part]}
      @input=${write}
    />`
  }

  const linkHtml = (link: RelationshipLink) => html`
    <div class="people-link">
      <div class="people-thread">
        ${faceOf(link.left)}${field(link, 'type', '关系，如室友')}${faceOf(link.right)}
      </div>
      <div class="people-names">${field(link, 'left', '人物 A')}${field(link, 'right', '人物 B')}</div>
      <textarea
        class="people-words"
        rows="3"
        aria-label="背景"
        placeholder="这段关系的背景、边界和相处方式"
        .value=${link.background}
        @input=${({ target }: Event) => {
          link.background = (target as HTMLTextAreaElement).value
        }}
      ></textarea>
      <button class="people-remove small reach" @click=${() => remove(link)}>删除这条关系</button>
    </div>
  `

  // Rows are keyed by id, so lit keeps the elements of the remaining rows when another one goes.
  const renderRelationshipEditor = (): void => {
    render(
      html`
        <datalist id="relationship-people">${people().map(({ name }) => name && html`<option value=${name}></option>`)}</datalist>
        ${
          links.length
            ? repeat(links, ({ id }) => id, linkHtml)
            : html`<div class="people-none">
                <div class="people-thread">${nobody}${nobody}</div>
                <p class="voice">还没有关系。添加后，角色会在群聊和朋友圈按身份说话。</p>
              </div>`
        }
      `,
      list,
    )
  }

  const remove = (link: RelationshipLink) => {
    links = links.filter((other) => other !== link)
    renderRelationshipEditor()
  }

  // The event reaches the list after the handler on the input itself, so the draft is kept with
  // the new text already in it.
  list.addEventListener('input', () => draft.keep(links))
  selectElement('#relationship-add')!.addEventListener('click', () => {
    links.push({ id: `rel_${Date.now().toString(36)}`, left: '', type: '', right: '', background: '' })
    renderRelationshipEditor()
    // lit renders synchronously, so the new row is already the last child here.
    const added = list.querySelector<HTMLElement>('.people-link:last-child')
    added?.querySelector<HTMLElement>('.people-left')?.focus()
    added?.scrollIntoView({ block: 'center', behavior: 'smooth' })
  })

  const form = createFormOverlay({
    id: 'ov-relationships',
    saveButton: 'relationship-save',
    read: () => links,
    done: draft.drop,
    async save() {
      const written = links.map(trimmed).filter((link) => !isEmpty(link))
      const relationships = written.filter(isWhole)
      // With one whole row, one that has just a left name and one blank row, `written` holds 2,
      // `relationships` 1 and `unfinished` is 1. The blank row goes without a question.
      const unfinished = written.length - relationships.length
      // An answer of undefined counts as a no, and false is returned before anything is stored.
      if (unfinished && !(await dropUnfinished(unfinished))) return false
      await agent().saveSettings({ relationships })
      pages.refreshVemoHome()
      void pages.refreshSettingsHub()
      showToast(`已保存 ${relationships.length} 条关系`)
      return true
    },
  })

  return () => {
    try {
      links = agent().getSettings().relationships.map(trimmed)
    } catch {
      // An empty editor would save its emptiness over the web.
      return showToast('关系网读取失败')
    }
    renderRelationshipEditor()
    form.open()
    const waiting = draft.read() as RelationshipLink[] | undefined
    if (!waiting) return
    links = waiting
    renderRelationshipEditor()
  }
}
