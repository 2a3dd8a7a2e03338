import { html, nothing } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import type { PhonePlugins } from '#src/platform/plugins/index'
import type { Settings } from '#src/runtime/types'
import { agent } from '../agent'
import { attempt } from '../attempt'
import { icon } from '../icons/icon'
import type { IconName } from '../icons/names'
import { phone } from '../phone'
import { isIos } from '../web-view/platform'
import { type SwitchSetting, saveSwitch } from './switch'

export const UNSUPPORTED = '当前设备不支持'

export const settings = (): Settings => agent().getSettings()

export interface SwitchRow extends SwitchSetting {
  id: string
  label: string
  /** One line that explains it. */
  note: string
  icon?: IconName
  /** Where this plugin is missing the switch says so; the iPhone app, which never has it, leaves the row out. */
  needs?: keyof PhonePlugins
}

export const switchRow = (row: SwitchRow) => {
  const works = !row.needs || phone().hasPlugin(row.needs)
  if (!works && isIos()) return nothing
  return html`
    <label class="row">
      ${row.icon ? icon(row.icon) : nothing}
      <span class="text">
        <span>${row.label}${works ? nothing : html` <span class="tag">${UNSUPPORTED}</span>`}</span>
        <span class="small">${row.note}</span>
      </span>
      <input type="checkbox" class="switch" role="switch" id=${row.id} ?disabled=${!works}
        .checked=${live(works && row.isOn())} @change=${saveSwitch(row)} />
    </label>
  `
}

/** What a field or a select holds. */
export interface FieldSetting {
  value(): string | number
  save(entered: string): Promise<unknown>
}

/** The listener for `change`. Afterwards the field shows what was made of the entry, unless typing has gone on. */
export const saveField =
  ({ value, save }: FieldSetting) =>
  async ({ target }: Event): Promise<void> => {
    const field = target as HTMLInputElement | HTMLSelectElement
    const entered = field.value
    await attempt(() => save(entered), '保存失败')
    if (field.value === entered && entered !== String(value())) field.value = String(value())
  }

export const numberRow = (row: { id: string; label: string; max: number; unit: string }, setting: FieldSetting) => html`
  <label class="row">
    <span class="text note">${row.label}</span>
    <input class="setting-field figures" type="number" inputmode="numeric" id=${row.id} min="1" max=${row.max}
      .value=${String(setting.value())} @change=${saveField(setting)} />
    <span class="note">${row.unit}</span>
  </label>
`

export const optionsHtml = (options: [value: string, label: string][], chosen: string) =>
  options.map(([value, label]) => html`<option value=${value} .selected=${live(value === chosen)}>${label}</option>`)
