import { writeStyle } from '../elements'

/** Moves the slider there and fills its track up to the thumb. */
export const setSlider = (slider: HTMLInputElement, value: number): void => {
  const { min, max } = slider
  slider.value = String(value)
  writeStyle(slider, '--at', `${((value - Number(min)) / (Number(max) - Number(min))) * 100}%`)
}
