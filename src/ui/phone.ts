import type { Phone } from '#src/platform/phone'
import type { AppEvents } from '#src/runtime/events/types'

let current: Phone<AppEvents>

/** The phone under the page: its plugins, its pictures and its voice. Records are reached through `agent()`. */
export const phone = (): Phone<AppEvents> => current

/** Set once, before any screen starts. */
export const setPhone = (given: Phone<AppEvents>): void => {
  current = given
}
