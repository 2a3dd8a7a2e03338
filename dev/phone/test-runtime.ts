import { createRuntime } from '../../src/app/create-runtime'
import type { Runtime } from '../../src/runtime/runtime'
import { type SimulatedPhone, type SimulatedPhoneOptions, simulatePhone } from './simulate-phone'

export interface TestRuntimeOptions extends SimulatedPhoneOptions {
  /** Services in place of the app's own. */
  services?: Partial<Omit<Runtime, 'phone'>>
}

/** A whole runtime over a simulated phone. Nothing is started yet. */
export const createTestRuntime = ({
  services,
  ...options
}: TestRuntimeOptions = {}): {
  rt: Runtime
  phone: SimulatedPhone
} => {
  const phone = simulatePhone(options)
  return { rt: createRuntime(phone, services), phone }
}
