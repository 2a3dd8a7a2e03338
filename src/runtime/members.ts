import type { Runtime } from './runtime'

/** What screens reach of the core. Asking for `ready` here starts the app. */
export const createCoreMembers = (rt: Runtime) => ({
  init: rt.startUp.ready,
  ready: rt.startUp.ready(),
  request: rt.request,
  getSettings: rt.records.getSettings,
  saveSettings: rt.saveSettings,
  finishSaving: rt.records.flush,
  resolveChatImageUrl: rt.chatMedia.resolveChatImageUrl,
  getProfiles: rt.roles.getProfiles,
  createProfile: rt.roles.createProfile,
  switchProfile: rt.roles.switchProfile,
  deleteProfile: rt.roles.deleteProfile,
  registerDeviceController: rt.controllers.registerDeviceController,
  registerAppLockController: rt.controllers.registerAppLockController,
  getAppLockController: rt.controllers.appLock,
  registerVoiceMessageController: rt.controllers.registerVoiceMessageController,
})
