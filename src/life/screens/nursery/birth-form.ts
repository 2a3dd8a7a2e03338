/*
 * Draws the form by which a baby comes into the home, and hands its answers on. The co-parent and
 * the origin live in `choice`, the name only in its input until the form is sent. Picking a face
 * changes `choice` and has the space draw again.
 */
import { html, type TemplateResult } from 'lit-html'
import { agent } from '#src/ui/agent'
import { icon } from '#src/ui/icons/icon'
import { homeAvatarHtml } from '#src/ui/pictures/avatar'
import { type BirthChoice, chooseCoParent, originsHtml, welcomeBaby } from '../baby/birth-choice'
import type { RoomSpace } from '../space/room-space'

/**
 * `choice` is changed in place, so the caller must pass the same object at each drawing or the
 * selection is lost.
 */
interface BirthForm {
  space: RoomSpace
  choice: BirthChoice
  born(): Promise<void>
}

const facesHtml = ({ space, choice }: BirthForm) =>
  agent()
    .getSettings()
    .profiles.map(({ id, character }) => {
      // A blank name is replaced, so the button always has a text.
      const name = character.name.trim() || '未命名'
      const chosen = id === choice.coParentCharacterId
      const choose = () => {
        chooseCoParent(choice, id)
        space.draw()
      }
      return html`
        <button type="button" aria-pressed=${chosen} @click=${choose}>
          ${homeAvatarHtml(character.avatar, name)}<span class="cut">${name}</span>
        </button>
      `
    })

/** Stands in the nursery's place while the home has no baby. */
export const renderNurseryCreateForm = (birth: BirthForm, status: TemplateResult): TemplateResult => {
  const { space, choice, born } = birth
  // `preventDefault` keeps the browser from loading the page anew. The form is taken from
  // `event.target`, which, unlike `currentTarget`, is still set once the event is over.
  const welcome = (event: Event) => {
    event.preventDefault()
    // `born` runs only after `welcomeBaby` has succeeded; a failure skips it and is left to
    // `whileBusy`.
    void space.whileBusy(async () => {
      await welcomeBaby(choice, event.target as HTMLFormElement)
      await born()
    })
  }
  // The last button has no type and so submits the form, while the faces carry `type="button"` to
  // avoid just that.
  return html`
    <div class="is-cradle">
      <header class="is-top">
        <button class="icon-button" data-space-close aria-label="返回">${icon('back')}</button>
      </header>
    </div>
    <form class="is-birth" @submit=${welcome}>
      <h1 class="say">迎来一个小团子</h1>
      <p class="note">从这里，开始你们一起照顾的日子。</p>
      <div class="field" role="group" aria-label="共同养育的人">
        <span class="label">共同养育的人</span>
        <div class="is-faces">${facesHtml(birth)}</div>
        <span class="help">创建后固定绑定这位角色，切换聊天不会改变家人。</span>
      </div>
      <label class="field">
        <span class="label">宝宝的小名</span>
        <input class="input" name="name" maxlength="24" placeholder="宝宝" autocomplete="off" />
      </label>
      <div class="field" role="group" aria-label="来到这个家的方式">
        <span class="label">来到这个家的方式</span>
        ${originsHtml(choice, space.draw)}
      </div>
      ${status}
      <button class="button wide">迎来宝宝</button>
    </form>
  `
}
