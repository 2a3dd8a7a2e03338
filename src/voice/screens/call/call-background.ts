import { selectElement, writeStyle } from '../../../ui/elements'
import { readCustomLook } from '../../../ui/stored/custom-look'

/** A call lies on the chat's background; without one, on the grey of its own styles. */
export const applyCallBackground = (): void => {
  const look = readCustomLook('bg')
  const background = look.startsWith('data:') ? `url("${look}") center / cover no-repeat` : look
  writeStyle(selectElement('#call-bg')!, 'background', background)
}
