import { selectElement } from './elements'
import { showToast } from './toast'

/** A switch that could not be saved goes back to where it was. */
export const bindSwitch = (
  id: string,
  save: (on: boolean) => Promise<unknown>,
  told: (on: boolean) => string,
): void => {
  const control = selectElement<HTMLInputElement>(`#${id}`)
  control?.addEventListener('change', async () => {
    const on = control.checked
    try {
      await save(on)
      showToast(told(on))
    } catch (error) {
      control.checked = !on
      showToast((error as Error).message || '保存失败')
    }
  })
}
