import { selectElement, writeClass } from '../../../ui/elements'

/** The picture that goes with the next message. */
let pending = ''

export const showPendingImage = (image: string): void => {
  pending = image
  const preview = selectElement<HTMLImageElement>('#att-img')!
  if (image) preview.src = image
  else preview.removeAttribute('src')
  writeClass(selectElement('#att-prev')!, 'show', !!image)
}

export const hasPendingImage = (): boolean => !!pending

export const takePendingImage = (): string => {
  const image = pending
  showPendingImage('')
  return image
}
