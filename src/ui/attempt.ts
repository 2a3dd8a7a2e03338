import { messageOf } from '#src/runtime/basics/value-rules'
import { showToast } from './overlays/toast'

/** Tells a failure in its own words. */
export const attempt = async (work: () => unknown, fallback: string): Promise<void> => {
  try {
    await work()
  } catch (error) {
    showToast(messageOf(error) || fallback)
  }
}
