import { agent } from './agent'
import { selectElement } from './elements'

/**
 * Runs the task once the app has started, in the order in which tasks came.
 * After a failed start nothing runs: the boot screen tells why.
 */
export const afterReady = (task: () => unknown): void => {
  agent().ready.then(task, () => {})
}

const dressings: Promise<unknown>[] = []

/** The boot screen stays until a look that comes late is on the page, so that nothing changes before the person's eyes. */
export const dressBeforeShown = (dressing: Promise<unknown>, tag: string): void => {
  dressings.push(dressing.catch((error) => console.error(`${tag} init failed:`, error)))
}

/** No look keeps a person out for longer than this. */
const DRESSING_MS = 2000

export const whenDressed = (): Promise<unknown> =>
  Promise.race([Promise.all(dressings), new Promise((resolve) => setTimeout(resolve, DRESSING_MS))])

/** The status line of the boot screen, as long as there is one. What was wrong before is over. */
export const setBootStatus = (text: string): void => {
  const status = selectElement('#boot-status')
  if (!status) return
  status.textContent = text
  status.removeAttribute('class')
  status.onclick = null
}
