import { selectElement } from '#src/ui/elements'
import { lateScreen } from '#src/ui/late-screen'
import { isIos } from '#src/ui/web-view/platform'

export const startIosPushFold = (): void => {
  const fold = selectElement<HTMLDetailsElement>('#home-ios-push')!
  const section = lateScreen(() => import('./ios-push').then((m) => m.createIosPushSection()))
  if (isIos()) fold.addEventListener('toggle', async () => fold.open && (await section())())
  else fold.remove()
}
