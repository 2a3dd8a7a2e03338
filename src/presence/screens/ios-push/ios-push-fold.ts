import { selectElement } from '../../../ui/elements'
import { lateScreen } from '../../../ui/late-screen'
import { isIos } from '../../../ui/web-view/platform'

export const startIosPushFold = (): void => {
  const fold = selectElement<HTMLDetailsElement>('#home-ios-push')!
  const section = lateScreen(() => import('./ios-push').then((m) => m.createIosPushSection()))
  if (isIos()) fold.addEventListener('toggle', async () => fold.open && (await section())())
  else fold.remove()
}
