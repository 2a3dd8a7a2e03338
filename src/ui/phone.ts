import type { Phone } from '#src/platform/phone'

let current: Phone

/** The phone under the page: its plugins, its pictures and its voice. Records are reached through `agent()`. */
export const phone = (): Phone => current

/** Set once, before any screen starts. */
export const setPhone = (given: Phone): void => {
  current = given
}
