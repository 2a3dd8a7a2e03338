import type { Device } from './device'
import { type AppLock, createAppLock } from './plugins/app-lock'
import { type Bluetooth, createBluetooth } from './plugins/bluetooth'
import { createMedia, type Media } from './plugins/media'
import type { System } from './system'

/** Other apps and other devices: each has a plugin for the app, and a life of its own that a hand can set off. */
export interface Surroundings {
  bluetooth: Bluetooth
  appLock: AppLock
  media: Media
}

export const createSurroundings = (device: Device, system: System, comeToFront: () => void): Surroundings => ({
  bluetooth: createBluetooth(system),
  appLock: createAppLock(device, system, comeToFront),
  media: createMedia(device, system),
})
