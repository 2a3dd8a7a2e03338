import { agent } from './agent'
import { selectElement } from './elements'

/**
 * Runs the task once the app has started, in the order in which tasks came.
 * After a failed start nothing runs: the boot screen tells why.
 */
export const afterReady = (task: () => unknown): void => {
  agent().ready.then(task, () => {})
}

/** The status line of the boot screen, as long as there is one. What was wrong before is over. */
export const setBootStatus = (text: string): void => {
  const status = selectElement('#boot-status')
  if (!status) return
  status.textContent = text
  status.removeAttribute('class')
  status.onclick = null
}
