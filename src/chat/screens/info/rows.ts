import { html, nothing } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import type { SettingsPatch } from '#src/runtime/types'
import { agent } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import { icon } from '#src/ui/icons/icon'
import type { IconName } from '#src/ui/icons/names'
import { hideOverlay } from '#src/ui/overlays/overlays'
import { showToast } from '#src/ui/overlays/toast'
import type { ChatInfoCell } from './cells'

export const CHAT_INFO = 'ov-chat-more'

export const saveAndTell = (patch: SettingsPatch, told: string): Promise<void> =>
  attempt(async () => {
    await agent().saveSettings(patch)
    showToast(told)
  }, '保存失败')

/** The panel makes room for what was asked for. */
const leaveFor = (open: () => unknown) => () => {
  hideOverlay(CHAT_INFO)
  return attempt(open, '暂时打不开')
}

export const feelingCell = ([id, label, value, open]: ChatInfoCell) => html`
  <button id=${id} @click=${leaveFor(open)}>
    <span class="note">${label}</span><b class="voice" id="${id}-value">${value}</b>
  </button>
`

export const cellRow = ([name, id, label, value, open]: [IconName, ...ChatInfoCell]) => html`
  <button class="row opens" id=${id} @click=${leaveFor(open)}>
    ${icon(name)}<span class="text">${label}</span>
    ${value ? html`<span class="value cut" id="${id}-value">${value}</span>` : nothing}
  </button>
`

interface Choice<Value extends string> {
  id: string
  icon: IconName
  label: string
  options: Record<Value, string>
  value: Value
  choose(value: Value): unknown
}

export const choiceRow = <Value extends string>({
  id,
  icon: name,
  label,
  options,
  value,
  choose,
}: Choice<Value>) => html`
  <label class="row">
    ${icon(name)}<span class="text">${label}</span>
    <select class="pick" id=${id} @change=${({ target }: Event) => choose((target as HTMLSelectElement).value as Value)}>
      ${Object.entries(options).map(
        ([one, text]) => html`<option value=${one} .selected=${live(one === value)}>${text}</option>`,
      )}
    </select>
  </label>
`
