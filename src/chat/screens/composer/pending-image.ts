import { selectElement, writeClass } from '#src/ui/elements'

/** The picture that goes with the next message. */
let pendingImage = ''

export const showPendingImage = (image: string): void => {
  pendingImage = image
  const preview = selectElement<HTMLImageElement>('#att-img')!
  if (image) preview.src = image
  else preview.removeAttribute('src')
  writeClass(selectElement('#att-prev')!, 'show', !!image)
}

export const hasPendingImage = (): boolean => !!pendingImage

export const takePendingImage = (): string => {
  const image = pendingImage
  showPendingImage('')
  return image
}
