import { writeStyle } from '../elements'

/** Makes the field as high as its text; its style says where that ends. */
export const fitHeight = (field: HTMLTextAreaElement): void => {
  writeStyle(field, 'height', 'auto')
  // Out of sight it has no size to go by.
  if (!field.scrollHeight) return
  writeStyle(field, 'height', `${field.scrollHeight + field.offsetHeight - field.clientHeight}px`)
}
