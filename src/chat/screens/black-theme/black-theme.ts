import { agent } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import { setSlider } from '#src/ui/controls/slider'
import { selectElement, writeStyle, writeText } from '#src/ui/elements'
import { showToast } from '#src/ui/overlays/toast'
import { afterReady } from '#src/ui/ready'

const field = (id: string): HTMLInputElement => selectElement<HTMLInputElement>(`#${id}`)!

/** The size of the words in the black iMessage theme, in pixels; the answer is what fits. */
const applyBubbleFontSize = (value: unknown): number => {
  const size = Math.min(22, Math.max(14, Math.round(Number(value)) || 17))
  writeStyle(document.body, '--imsgblack-bubble-size', `${size}px`)
  writeText('imsgblack-font-size-value', `${size}px`)
  setSlider(field('imsgblack-font-size'), size)
  return size
}

const save = (settings: Parameters<ReturnType<typeof agent>['saveSettings']>[0], told: string): Promise<void> =>
  attempt(async () => {
    await agent().saveSettings(settings)
    showToast(told)
  }, '保存失败')

const saveNumber = (text: string): Promise<void> => {
  const imsgblackContactPhone = text.trim().slice(0, 24)
  return save({ imsgblackContactPhone }, imsgblackContactPhone ? 'iMessage 黑的展示号码已更新' : '已恢复默认号码')
}

/** What only the black iMessage theme lets one choose, on the settings page. */
export const startBlackThemeSettings = (): void => {
  const number = field('imsgblack-phone-input')
  number.addEventListener('change', () => saveNumber(number.value))
  selectElement('#imsgblack-phone-clear')!.addEventListener('click', () => {
    number.value = ''
    void saveNumber('')
  })
  const size = field('imsgblack-font-size')
  size.addEventListener('input', () => applyBubbleFontSize(size.value))
  size.addEventListener('change', () => {
    const imsgblackFontSize = applyBubbleFontSize(size.value)
    void save({ imsgblackFontSize }, `iMessage 黑气泡字体：${imsgblackFontSize}px`)
  })
  afterReady(() => {
    const { imsgblackContactPhone = '', imsgblackFontSize } = agent().getSettings()
    number.value = imsgblackContactPhone
    applyBubbleFontSize(imsgblackFontSize)
  })
}
