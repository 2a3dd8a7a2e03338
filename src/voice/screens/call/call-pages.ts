import { numberOf, textOf } from '#src/runtime/basics/value-rules'
import type { AppEvents } from '#src/runtime/events/types'
import { agent } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import { selectElement } from '#src/ui/elements'
import type { FeatureScreens } from '#src/ui/feature-screens'
import { lateScreen } from '#src/ui/late-screen'
import { phone } from '#src/ui/phone'
import { afterReady } from '#src/ui/ready'
import { voiceIsBusy } from '#src/ui/talk-state'
import { isIos, isNativeApp } from '#src/ui/web-view/platform'

declare global {
  interface Window {
    /** In the phone apps: the user talks with a role, so no other voice should play. */
    VemoCityVoiceBusy?(): boolean
  }
}

/** All that the first script knows of calls: what brings one. */
export const createCallPages = () => {
  const screens = lateScreen(async () => {
    const [{ createTalkScreens }] = await Promise.all([import('./talk-screens'), agent().ready])
    return createTalkScreens()
  })
  const use = (act: (loaded: Awaited<ReturnType<typeof screens>>) => unknown) =>
    attempt(async () => act(await screens()), '通话暂时打不开')

  const wallpaper = lateScreen(() => import('../call-background/chosen-picture'))
  const forgetBackground = async ({ roleId }: AppEvents['vemo-role-deleted']) =>
    (await import('../call-background/stored-background')).forgetCallBackground(roleId)

  const callActiveRole = () =>
    use(({ talk, openWalkie, restoreCallFromPip }) => {
      if (!isNativeApp()) return openWalkie()
      talk.startCall('outgoing')
      restoreCallFromPip()
    })

  const listenToPhone = async (): Promise<void> => {
    const { plugins, events } = phone()
    if (!phone().hasPlugin('VemoVoice')) return
    await plugins.VemoVoice.addListener('testIncomingCall', (call) => events.emit('morvik-call-incoming', call ?? {}))
  }

  const bindNativeCalls = (): Promise<void> =>
    agent()
      .bindNativeCalls(async () => (await screens()).talk)
      .catch((error) => console.warn('[offline-call-init]', error.message))

  return {
    pages: {
      callActiveRole,
      connectMorningCall: async () => (await screens()).talk.startCall('morning'),
      openWalkie: async (live) => (await screens()).openWalkie(live),
      returnToCall: () => use(({ restoreCallFromPip }) => restoreCallFromPip()),
      openCallGameChat: () => use(({ openCallGameChat }) => openCallGameChat()),
      saveCallWallpaper: async (file) => (await wallpaper()).saveCallWallpaper(file),
      resetCallWallpaper: async () => (await wallpaper()).resetCallWallpaper(),
    },
    start() {
      const { events } = phone()
      selectElement('#btn-walkie')!.addEventListener('click', callActiveRole)
      events.on('morvik-call-incoming', ({ firedAt, characterId }) => {
        void use(({ ringIfFresh }) => ringIfFresh(numberOf(firedAt), textOf(characterId)))
      })
      events.on('morvik-open-conversation', ({ kind, characterId, scheduledAt }) => {
        if (kind === 'call') void use(({ followCallTap }) => followCallTap(textOf(characterId), numberOf(scheduledAt)))
      })
      events.on('vemo-role-deleted', forgetBackground)
      if (isNativeApp()) window.VemoCityVoiceBusy = voiceIsBusy
      listenToPhone().catch((error) => console.warn('[call]', error))
      if (isIos() && phone().hasPlugin('VemoCall')) afterReady(bindNativeCalls)
    },
  } satisfies FeatureScreens
}
