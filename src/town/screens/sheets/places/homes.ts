/*
 * Everybody's residence is listed here, and a form changes the style and name of one of them. A
 * row of the list opens the form for that person's id, and storing the form leads to the home on
 * the map. The form keeps the picked kind outside its `body`, because the body is built afresh on
 * each draw.
 */
import { html, nothing } from 'lit-html'
import { agent } from '#src/ui/agent'
import { isIos } from '#src/ui/web-view/platform'
import { homeOfRole, residenceOf, USER_HOME } from '../../../places/place-rules'
import { RESIDENCE_KINDS } from '../../../places/place-tables-rules'
import { faceOf, formHtml, note } from '../parts'
import { nameOf, type Sheet, type Town } from '../town'

export const homesSheet = (town: Town): Sheet => {
  const homeHtml = ({ id, name }: Town['snapshot']['people'][number]) => {
    // The card tells of the person's own residence even when they live with the user; the extra
    // line below then calls it their former home.
    const { name: home, type, description } = residenceOf(town.snapshot, id)
    return html`
      <button class="row opens" @click=${() => town.sheets.homeForm(id)}>
        ${faceOf(town, id)}
        <span class="text">
          <span class="small">${name}的住处</span>
          <b>${home}</b>
          <span class="small">${type}</span>
          <span class="note">${description}</span>
          ${town.snapshot.homes[id] === 'user-home' ? html`<span class="small">目前与你同住 · 这里保留为旧居</span>` : nothing}
        </span>
      </button>
    `
  }
  const body = () => html`
    ${note('海风、山色、湖光与城市夜景。为每个人选一处喜欢的住处。')}
    <div class="ct-rows ct-people-rows">${town.snapshot.people.map(homeHtml)}</div>
  `
  return { title: '城里的家', body }
}

export const homeFormSheet = (town: Town, personId: string): Sheet => {
  // The user's home has a fixed id, while that of a role is derived from the role's id. The sheet
  // and the step after saving use the same id, so the map shows the home that was changed.
  const placeId = personId === 'user' ? USER_HOME : homeOfRole(personId)
  // It starts as the present kind and must outlive a redraw: inside `body` each draw would set it
  // back.
  let chosen = residenceOf(town.snapshot, personId).id
  // Only a name the person gave is filled in. Without one the field stays empty, and its
  // placeholder says that the name of the kind will be used.
  const stored = town.snapshot.residences[personId]?.name ?? ''
  // Both values come from the form's fields, by the names `kind` and `name`. `chosen` only steers
  // the drawing, so renaming the radio buttons would store an empty kind.
  const save = ({ kind = '', name = '' }: Record<string, string>) =>
    town.run(
      () => agent().citySetResidence!(personId, { kind, name }),
      () => town.locate(placeId),
    )
  const kindHtml = ({ id, name, type, description }: (typeof RESIDENCE_KINDS)[number]) => {
    // A form is not drawn anew by itself, so the highlighted row moves only because this asks for
    // it.
    const choose = () => {
      chosen = id
      town.redrawSheet()
    }
    // The radio button alone tells it on the iPhone.
    return html`
      <label class="row ct-kind ${id === chosen && !isIos() ? 'on' : ''}">
        <input type="radio" class="ct-tick" name="kind" value=${id} ?checked=${id === chosen} @change=${choose} />
        <span class="text"><b>${name}</b><span class="small">${type}</span><span class="note">${description}</span></span>
      </label>
    `
  }
  const body = () =>
    formHtml(
      save,
      html`
        <div class="ct-rows">${RESIDENCE_KINDS.map(kindHtml)}</div>
        <label class="field">
          <span class="label">住处名字</span>
          <input class="input voice" name="name" maxlength="40" autocomplete="off" placeholder="留空使用所选住宅的名字" value=${stored} />
        </label>
        ${note('选择住处风格与名字，原有足迹、回忆和同住关系都会保留。')}
      `,
      '保存住处',
    )
  return { title: `${nameOf(town, personId)}的住处`, isForm: true, placeId, body }
}
