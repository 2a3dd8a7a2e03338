import { attempt } from '#src/ui/attempt'
import { selectElement } from '#src/ui/elements'
import type { FeatureScreens } from '#src/ui/feature-screens'
import { lateScreen } from '#src/ui/late-screen'
import { pages } from '#src/ui/pages'
import { isIos, isNativeApp } from '#src/ui/web-view/platform'
import type { VemoImageLibrary } from '../../types'

/** The line that tells of a new look shows its picture. */
const startLookLines = (): void => {
  const show = (event: Event) => {
    const line = (event.target as Element).closest<HTMLElement>('.ios-look-event')
    if (!line) return
    event.preventDefault()
    void pages.openLookPreview(line.dataset.lookImage ?? '', line.textContent ?? '')
  }
  const messages = selectElement('#messages')!
  messages.addEventListener('click', show)
  messages.addEventListener('keydown', (event) => (event.key === 'Enter' || event.key === ' ') && show(event))
}

export const createLibraryScreens = () => {
  const library = lateScreen(() => import('./library').then((m) => m.createLibrary()))
  const preview = lateScreen(() => import('./look-preview'))
  const open: VemoImageLibrary['open'] = async (options) => (await library())(options)
  return {
    pages: {
      openImageLibrary: open,
      openLookPreview: (image: string, caption: string) =>
        attempt(async () => (await preview()).showLookPreview(image, caption), '暂时打不开'),
    },
    start() {
      if (isNativeApp()) window.VemoImageLibrary = { open }
      if (isIos()) startLookLines()
    },
  } satisfies FeatureScreens
}
