import { html, render } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { messageOf } from '#src/runtime/basics/value-rules'
import { agent } from '#src/ui/agent'
import { selectElement } from '#src/ui/elements'
import { icon } from '#src/ui/icons/icon'
import type { IconName } from '#src/ui/icons/names'

interface LifeSwitch {
  drawing: IconName
  label: string
  note: string
  isOn(): boolean
  save(on: boolean): Promise<unknown>
}

/** Nothing when a newer version of the app has written the town: the other settings are there all the same. */
const readTown = () => {
  try {
    return agent().getCityMap!()
  } catch (error) {
    console.warn('[town]', error)
  }
}

const SWITCHES: LifeSwitch[] = [
  {
    drawing: 'clock',
    label: '角色生活',
    note: '按作息生成生活日程和今日小记',
    isOn: () => agent().getWorldSettings().enabled,
    save: (enabled) => agent().saveWorldSettings({ enabled }),
  },
  {
    drawing: 'map',
    label: '小城故事',
    note: '小城里的自动偶遇、打卡回应和现场对话',
    isOn: () => readTown()?.socialEnabled ?? false,
    save: (on) => agent().citySetSocialEnabled!(on),
  },
  {
    drawing: 'moon',
    label: '允许休眠角色进入小城',
    note: '默认关闭；开启后可参与小城生活，不会唤醒其他主动功能',
    isOn: () => readTown()?.allowDormant ?? false,
    save: (on) => agent().citySetAllowDormant!(on),
  },
]

/** On Android the settings begin with what roles do when nobody looks. */
export const fillAndroidLifeSettings = (): void => {
  const section = selectElement('#android-life-settings')!
  /** Stands as the finger left it until it is stored. */
  let saving: { row: LifeSwitch; on: boolean } | undefined
  let told = ''

  const change = async (row: LifeSwitch, on: boolean) => {
    saving = { row, on }
    told = ''
    draw()
    try {
      await row.save(on)
      told = '已保存'
    } catch (error) {
      told = `保存失败：${messageOf(error)}`
    }
    saving = undefined
    draw()
  }

  const rowHtml = (row: LifeSwitch) => html`
    <label class="row">
      ${icon(row.drawing)}
      <span class="text"><span>${row.label}</span><span class="small">${row.note}</span></span>
      <input
        type="checkbox"
        class="switch"
        role="switch"
        ?disabled=${saving !== undefined}
        .checked=${live(saving?.row === row ? saving.on : row.isOn())}
        @change=${({ target }: Event) => change(row, (target as HTMLInputElement).checked)}
      />
    </label>
  `
  const draw = () =>
    render(
      html`
        <h2 class="home-section section">角色生活与小城</h2>
        <div class="home-group group">${SWITCHES.map(rowHtml)}</div>
        <p class="help" role="status">${told}</p>
      `,
      section,
    )

  draw()
  for (const name of ['morvik-settings-changed', 'vemo-city-changed']) window.addEventListener(name, draw)
}
