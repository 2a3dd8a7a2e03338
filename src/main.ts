import { createRuntime } from './app/create-runtime'
import { createMorvikAgent } from './app/morvik-agent'
import { createPagePhone } from './platform/page/page-phone'
import { showOpenElsewhere, startBootErrors, startBootFinish } from './shell/screens/boot-finish'
import { startHomeCells } from './shell/screens/home-cells'
import { startHomeTabs } from './shell/screens/home-tabs'
import { installEdgeSwipeBack } from './shell/screens/navigation/edge-swipe'
import { createNavigation } from './shell/screens/navigation/navigation'
import { dialogs } from './ui/dialog'
import { startOverlays } from './ui/overlays'
import { setPhone } from './ui/phone'
import { setBootStatus } from './ui/ready'
import { startWebView } from './ui/web-view/start'

const phone = createPagePhone({ onWaiting: showOpenElsewhere, dialogs })
setPhone(phone)
const rt = createRuntime(phone)
window.MorvikAgent = createMorvikAgent(rt)

startBootErrors()
void phone.page.alone().then(() => setBootStatus('正在整理记忆…'))
startWebView()

startOverlays()
const navigation = createNavigation({ refreshHome: () => {} })
installEdgeSwipeBack(navigation)
startHomeTabs(() => {})
startHomeCells()
startBootFinish()
