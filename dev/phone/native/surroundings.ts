import type { Device } from './device'
import { type AppLock, createAppLock } from './plugins/app-lock'
import { type Bluetooth, createBluetooth } from './plugins/bluetooth'
import { createCall, type SystemCall } from './plugins/call'
import { createMedia, type Media } from './plugins/media'
import { createVoice, type Voice } from './plugins/voice'
import type { System } from './system'

/** Other apps, other devices and the user's voice: each has a plugin for the app, and a life of its own that a hand can set off. */
export interface Surroundings {
  bluetooth: Bluetooth
  appLock: AppLock
  media: Media
  voice: Voice
  call: SystemCall
}

export const createSurroundings = (device: Device, system: System, comeToFront: () => void): Surroundings => ({
  bluetooth: createBluetooth(system),
  appLock: createAppLock(device, system, comeToFront),
  media: createMedia(device, system),
  voice: createVoice(device, system),
  call: createCall(system),
})
