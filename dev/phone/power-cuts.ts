import { writesInParts } from './native/native'
import { type SimulatedPhone, type SimulatedPhoneOptions, simulatePhone } from './simulate-phone'

interface Story extends SimulatedPhoneOptions {
  /** Happens undisturbed. */
  before?(phone: SimulatedPhone): Promise<unknown>
  /** Somewhere in here the power goes. */
  story(phone: SimulatedPhone): Promise<unknown>
  /** Looks at what is left, on the phone started anew. */
  after(phone: SimulatedPhone): Promise<unknown>
}

const losePower = async ({ before, story, after, ...options }: Story, nth: number, share: number) => {
  const phone = simulatePhone(options)
  await before?.(phone)
  phone.native.fail({ nth, share, how: 'power-cut' })
  await Promise.race([story(phone), phone.native.ended])
  if (phone.native.running) return undefined
  const last = phone.native.calls.at(-1)
  try {
    await after(phone.restart())
  } catch (error) {
    const moment = { 0: 'before', 0.5: 'in the middle of', 1: 'right after' }[share]
    if (error instanceof Error)
      error.message += `\nThe power went ${moment} call ${nth}, ${last?.plugin}.${last?.method}.`
    throw error
  }
  return last?.method
}

/** Tells the story once for every moment at which the power can go: around each native call and amid each write. */
export const atEveryPowerCut = async (story: Story): Promise<void> => {
  for (let nth = 1; ; nth++) {
    const method = await losePower(story, nth, 0)
    if (!method) return
    if (writesInParts.includes(method)) await losePower(story, nth, 0.5)
    await losePower(story, nth, 1)
  }
}
