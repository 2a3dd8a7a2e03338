import { createFieldKeeper } from '../controls/field-keeper'
import { selectElement } from '../elements'
import { USER } from '../stored/drafts'
import { ask, dialogs } from './dialog'
import {
  giveUpWords,
  hideOverlay,
  type OverlayOptions,
  placesAwaitAnswer,
  placesLoseWords,
  showOverlay,
} from './overlays'

interface FormOverlayOptions extends Pick<OverlayOptions, 'ofRole'> {
  id: string
  saveButton: string
  /** What would be lost by leaving. */
  read(): unknown
  /** The form closes when this is done; it stays when the answer is false, and after a failure, which is told. */
  save(): Promise<unknown>
  /** What was written is saved or given up. */
  done?(): void
}

export interface FormOverlay {
  /**
   * Shows the form as it is filled now, with what was being written there when the page ended. Name the role that the
   * words are about, and what of the role's, where there is more than one such thing; for a new one, when the last one
   * was added.
   */
  open(owner?: string, subject?: string, lastAdded?: number): void
  close(): void
}

/** Whether to give up what was typed and not saved. */
export const askToLeave = (): Promise<boolean | undefined> =>
  ask({ title: '不保存就离开？', note: '刚才填写的内容会丢掉。', yes: '离开', no: '继续编辑', danger: true })

/** Before the app goes elsewhere by itself: false when the user would rather go on writing, or has to answer first. */
export const mayLeavePlaces = async (): Promise<boolean | undefined> => {
  if (placesAwaitAnswer()) return false
  if (!placesLoseWords()) return true
  const leaves = await askToLeave()
  if (leaves) giveUpWords()
  return leaves
}

/** An overlay whose words are stored together. Nobody leaves it without being asked once something has changed. */
export const createFormOverlay = ({ id, saveButton, read, save, done, ofRole }: FormOverlayOptions): FormOverlay => {
  const button = selectElement<HTMLButtonElement>(`#${saveButton}`)!
  const unsaved = createFieldKeeper(selectElement(`#${id}`)!)
  let unchanged = ''

  const close = () => {
    unsaved.drop()
    done?.()
    hideOverlay(id)
  }

  button.addEventListener('click', async () => {
    button.disabled = true
    try {
      if ((await save()) !== false) close()
    } catch (error) {
      await dialogs.alert((error as Error).message || '保存失败')
    }
    button.disabled = false
  })

  selectElement(`#${id} [data-close]`)!.addEventListener('click', async (event) => {
    event.preventDefault()
    if (JSON.stringify(read()) === unchanged || (await askToLeave())) close()
  })

  return {
    close,
    open(owner = USER, subject = '', lastAdded) {
      unchanged = JSON.stringify(read())
      showOverlay(id, { ofRole })
      unsaved.begin(owner, id + subject, lastAdded)
    },
  }
}
