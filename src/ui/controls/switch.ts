import { selectElement, writeClass } from '../elements'
import { showToast } from '../overlays/toast'
import { localStore, storeIfRoom } from '../stored/local-store'

export interface SwitchSetting {
  /** What the app goes by now, stored or not. */
  isOn(): boolean
  save(on: boolean): Promise<unknown>
  /** The toast after it was saved. */
  told?(on: boolean): string
}

/**
 * The listener for a switch's `change`. A change that could not be written mostly stays in force and
 * is stored with the next save, so after a failure the switch asks what holds instead of jumping back.
 */
export const saveSwitch =
  ({ isOn, save, told }: SwitchSetting) =>
  async ({ target }: Event): Promise<void> => {
    const control = target as HTMLInputElement
    const on = control.checked
    try {
      await save(on)
      if (told) showToast(told(on))
    } catch (error) {
      control.checked = isOn()
      showToast((error as Error).message || '保存失败')
    }
  }

export const bindSwitch = (id: string, setting: SwitchSetting): void =>
  selectElement(`#${id}`)?.addEventListener('change', saveSwitch(setting))

/** A switch of this device alone: it is kept under that key, and the body wears the class while it is on. */
export const bindClassSwitch = (id: string, key: string, className: string): void => {
  const toggle = selectElement<HTMLInputElement>(`#${id}`)!
  toggle.checked = localStore.getItem(key) === '1'
  writeClass(document.body, className, toggle.checked)
  toggle.addEventListener('change', () => {
    storeIfRoom(key, toggle.checked ? '1' : '0')
    writeClass(document.body, className, toggle.checked)
  })
}
