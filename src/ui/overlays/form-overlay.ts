import { selectElement } from '../elements'
import { ask, dialogs } from './dialog'
import { hideOverlay, type OverlayOptions, showOverlay } from './overlays'

interface FormOverlayOptions extends Pick<OverlayOptions, 'ofRole'> {
  id: string
  saveButton: string
  /** What would be lost by leaving. */
  read(): unknown
  /** The form closes when this is done; it stays when the answer is false, and after a failure, which is told. */
  save(): Promise<unknown>
}

export interface FormOverlay {
  /** Shows the form as it is filled now. */
  open(): void
}

/** Whether to give up what was typed and not saved. */
export const askToLeave = (): Promise<boolean> =>
  ask({ title: '不保存就离开？', note: '刚才填写的内容会丢掉。', yes: '离开', no: '继续编辑', danger: true })

/** An overlay whose words are stored together. Nobody leaves it without being asked once something has changed. */
export const createFormOverlay = ({ id, saveButton, read, save, ofRole }: FormOverlayOptions): FormOverlay => {
  const button = selectElement<HTMLButtonElement>(`#${saveButton}`)!
  let unchanged = ''

  button.addEventListener('click', async () => {
    button.disabled = true
    try {
      if ((await save()) !== false) hideOverlay(id)
    } catch (error) {
      await dialogs.alert((error as Error).message || '保存失败')
    }
    button.disabled = false
  })

  selectElement(`#${id} [data-close]`)!.addEventListener('click', async (event) => {
    if (JSON.stringify(read()) === unchanged) return
    event.preventDefault()
    if (await askToLeave()) hideOverlay(id)
  })

  return {
    open() {
      unchanged = JSON.stringify(read())
      showOverlay(id, { ofRole })
    },
  }
}
