import { createRuntime } from '#src/app/create-runtime'
import type { Runtime } from '#src/runtime/runtime'
import { type SimulatedPhone, type SimulatedPhoneOptions, simulatePhone } from '../simulate-phone'

export interface TestRuntimeOptions extends SimulatedPhoneOptions {
  /** Services in place of the app's own. */
  services?: Partial<Omit<Runtime, 'phone'>>
  /** Roles also ask their models by themselves. In other tests they would take the answers meant for the chat. */
  lively?: boolean
}

/** A whole runtime over a simulated phone. Nothing is started yet. */
export const createTestRuntime = ({
  services,
  lively = false,
  ...options
}: TestRuntimeOptions = {}): {
  rt: Runtime
  phone: SimulatedPhone
} => {
  const phone = simulatePhone(options)
  const rt = createRuntime(phone, services)
  if (!lively) rt.ratings.runDueAffectionRatings = async () => ({ ok: true })
  if (!lively) rt.groupReplyWorker.followAccount = () => {}
  if (!lively) rt.androidDelivery.start = async () => {}
  return { rt, phone }
}
