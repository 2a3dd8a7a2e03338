/*
 * Makes the form that writes a new memory for a place or edits an existing one. Whether `memory`
 * is given decides everything: the agent call, the starting values, the choice of whose memory it
 * is, and the delete button. Saving leads to the place's sheet, deleting to the list of memories.
 */
import { html, nothing } from 'lit-html'
import { agent } from '#src/ui/agent'
import { ask } from '#src/ui/overlays/dialog'
import { isPlaceUnlocked } from '../../places/place-rules'
import type { CityMemory } from '../../types'
import { formHtml } from './parts'
import { placeNameOf, type Sheet, type Town } from './town'

export const memoryFormSheet = (town: Town, placeId: string, memory?: CityMemory): Sheet => {
  // The form has no `actor` field when editing, and the edit sends title and content only, so the
  // owner stays out of it. For a new memory, `shared` follows from the actor: "user" gives false,
  // a role's id gives true.
  const save = ({ title = '', content = '', actor = 'user' }: Record<string, string>) =>
    town.run(
      () =>
        memory
          ? agent().cityEditMemory!(memory.id, { title, content })
          : agent().citySaveMemory!({ title, content, actor, placeId, shared: actor !== 'user' }),
      () => town.sheets.place(placeId),
    )
  const remove = async () => {
    const question = { title: '删除这段回忆？', note: '地点和足迹会保留。', yes: '删除', no: '取消', danger: true }
    // Nothing is deleted unless the question is answered with yes. `memory!` holds because the
    // button exists only when a memory was given.
    if (await ask(question))
      await town.run(() => agent().cityEditMemory!(memory!.id, { delete: true }), town.sheets.memories)
  }
  // A shared memory can be started only with roles for whom this place is unlocked. The list is
  // made once, when the sheet is built, and does not follow later changes.
  const companions = town.snapshot.people.filter(
    ({ id }) => id !== 'user' && isPlaceUnlocked(town.snapshot, placeId, id),
  )
  // Both fields get the old text as their default, not as their live value, so a redraw does not
  // overwrite what has been typed since.
  const body = () =>
    formHtml(
      save,
      html`
        <p class="note">${placeNameOf(town, placeId)}</p>
        <input class="input voice" name="title" maxlength="80" required autocomplete="off" aria-label="回忆的名字" placeholder="给回忆取个名字" value=${memory?.title ?? ''} />
        <textarea class="input voice" name="content" maxlength="2000" required aria-label="回忆的内容" placeholder="这里发生过什么，让你想记住？" .defaultValue=${memory?.content ?? ''}></textarea>
        ${
          memory
            ? nothing
            : html`
                <label class="field">
                  <span class="label">属于谁的回忆</span>
                  <select class="input" name="actor">
                    <option value="user">我自己的回忆</option>
                    ${companions.map(({ id, name }) => html`<option value=${id}>我和${name}的共同回忆</option>`)}
                  </select>
                </label>
              `
        }
      `,
      '保存回忆',
      memory && html`<button class="button wide danger" @click=${remove}>删除这段回忆</button>`,
    )
  return { title: memory ? '编辑地点回忆' : '把这一刻留在这里', isForm: true, placeId, subject: memory?.id, body }
}
