import { lateScreen } from '#src/ui/late-screen'
import { showToast } from '#src/ui/overlays/toast'

interface Viewer {
  open(source: string): void
}

/** Any screen's pictures and pages open by a tap: the class `pic`, and the button behind a page's code. */
export const startViewers = (): void => {
  const imageViewer = lateScreen(() => import('./image-viewer').then((m) => m.installImageViewer()))
  const pagePreview = lateScreen(() => import('./page-preview').then((m) => m.installPagePreview()))
  const open = (viewer: () => Promise<Viewer>, source: string) => {
    viewer().then(
      (loaded) => loaded.open(source),
      () => showToast('暂时打不开'),
    )
  }
  document.addEventListener('click', ({ target }) => {
    if (!(target instanceof Element)) return
    const picture = target.closest<HTMLImageElement>('img.pic')
    if (picture?.src) open(imageViewer, picture.src)
    const source = target.closest('[data-html-run]')?.previousElementSibling?.textContent
    if (source?.trim()) open(pagePreview, source)
  })
}
