import type { Phone } from '#src/platform/phone'
import type { AppEvents } from '#src/runtime/events/types'
import type { Runtime } from '#src/runtime/runtime'
import { lateServices } from './late-services'
import { makeRuntime, type Services } from './make-runtime'

/** The whole runtime at once, for tests and measures. They may hand in services of their own. */
export const createRuntime = (phone: Phone<AppEvents>, replacements: Partial<Services> = {}): Runtime => {
  const rt = makeRuntime(phone, lateServices, replacements)
  void rt.lateTools.come()
  return rt
}
