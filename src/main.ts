/*
 * Puts the app together and starts it. It makes the phone, the one object through which the rest
 * reaches the platform, publishes it with `setPhone`, and builds the agent's runtime on it. Then
 * the web view, overlays and drafts are started, and after them the screens of all features. The
 * heavier late services are only imported on demand, through a loader that the runtime and the end
 * of the boot share.
 */
import { createAgentScreens } from './agent/screens/agent-screens'
import { comeLater } from './app/come-later'
import { makeRuntime } from './app/make-runtime'
import { createMorvikAgent } from './app/morvik-agent'
import { createChatScreens } from './chat/screens/chat-screens'
import { createBackupScreens } from './journal/screens/backup/backup-screens'
import { createJournalScreens } from './journal/screens/journal-screens'
import { createLibraryScreens } from './journal/screens/library/library-screens'
import { createUpdateScreens } from './journal/screens/updates/update-screens'
import { createLifeScreens } from './life/screens/life-screens'
import { createNurseryScreens } from './life/screens/nursery-screens'
import { createLooksScreens } from './looks/screens/looks-screens'
import { createPagePhone } from './platform/page/page-phone'
import { createPresenceScreens } from './presence/screens/presence-screens'
import { createRelationsScreens } from './relations/screens/relations-screens'
import { createRolePhoneScreens } from './role-phone/screens/role-phone-screens'
import { showOpenElsewhere, startBootFinish, startBootStatus } from './shell/screens/boot-finish'
import { createShellScreens } from './shell/screens/shell-screens'
import { createSocialScreens } from './social/screens/social-screens'
import { createSceneScreens } from './town/screens/scenes/scenes-screens'
import { createTownScreens } from './town/screens/town-screens'
import { startScreens } from './ui/feature-screens'
import { lateScreen } from './ui/late-screen'
import { dialogsOfRoles } from './ui/overlays/dialog'
import { startOverlays } from './ui/overlays/overlays'
import { setPhone } from './ui/phone'
import { startDrafts } from './ui/stored/drafts'
import { startWebView } from './ui/web-view/start'
import { createVoiceScreens } from './voice/screens/voice-screens'
import { createWidgetScreens } from './widgets/screens/widget-screens'

/**
 * The dynamic import keeps these services out of what must be loaded before `start` can run.
 */
const loadLateServices = lateScreen(async () => (await import('./app/late-services')).lateServices)

const start = (): void => {
  // `showOpenElsewhere` runs when another page of the web build still holds the lock after a short
  // wait. Creating the phone does not wait for that lock.
  const phone = createPagePhone({ onWaiting: showOpenElsewhere, dialogs: dialogsOfRoles })
  // Comes before the screens, since parts of them, such as the theme choice, ask `phone()` for the
  // platform.
  setPhone(phone)
  // The runtime gets the loader wrapped by `comeLater`, not the services themselves, so the agent
  // can be built without waiting for the import.
  window.MorvikAgent = createMorvikAgent(makeRuntime(phone, comeLater(loadLateServices)))

  startBootStatus()
  startWebView()
  startOverlays()
  startDrafts()
  // All creators run, in this order, before `startScreens` is called with their results; a creator
  // therefore cannot count on another feature having been started.
  startScreens([
    createAgentScreens(),
    createRelationsScreens(),
    createLooksScreens(),
    createShellScreens(),
    createChatScreens(),
    createVoiceScreens(),
    createJournalScreens(),
    createLibraryScreens(),
    createPresenceScreens(),
    createSocialScreens(),
    createBackupScreens(),
    createUpdateScreens(),
    createRolePhoneScreens(),
    createWidgetScreens(),
    createLifeScreens(),
    createNurseryScreens(),
    createSceneScreens(),
    createTownScreens(),
  ])
  // Called once `startScreens` has returned, with the same loader that the runtime uses.
  startBootFinish(loadLateServices)
}

// Not within the script's own run: for the lines of the first error or log there, caught or not, the engine would parse
// the whole script again.
queueMicrotask(start)
