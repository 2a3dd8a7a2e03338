import { deepClone } from '../basics/clone-rules'
import { logFailure } from '../log-failure'
import type { Runtime } from '../runtime'
import { tellAll } from '../tell-all'
import type { Settings } from '../types'

export interface StartUp {
  /** Starts the app at the first call; whoever reads or saves records waits for its promise. */
  ready(): Promise<Settings>
  /**
   * Runs the task once the app has started, and never after a failed start. It does not start the app.
   * Tasks begin in the order in which they came; a failure is only logged.
   */
  afterReady(task: () => unknown): void
  /** For listeners that must do nothing before the records are there. True from `morvik-ready` on. */
  isReady(): boolean
}

export const createStartUp = (rt: Runtime): StartUp => {
  let start: Promise<Settings> | undefined
  let isReady = false
  let letTasksRun = () => {}
  const started = new Promise<void>((resolve) => {
    letTasksRun = resolve
  })

  const watchPage = () => {
    const { page } = rt.phone
    page.onHide(() => {
      void rt.records.flush()
      rt.records.dropSettingsSnapshot()
    })
    page.onLeave(rt.records.flush)
    page.guardLeaving(rt.records.unsaved, rt.records.flush)
  }

  const init = async (): Promise<Settings> => {
    watchPage()
    const loaded = await rt.records.load()
    const { leftovers } = loaded
    if (leftovers) {
      await logFailure('[backup]', () => rt.joins.recordsImported(leftovers).then(rt.records.forgetLeftovers))
    }
    void rt.nativeSync.syncNotifyAvatar()
    await rt.nativeSync.syncMessageAccess()
    void rt.nativeSync.syncRuntimeNativeConfig()
    tellAll(rt.joins.startSteps)
    isReady = true
    letTasksRun()
    rt.phone.events.emit('morvik-ready', rt.records.getSettings())
    for (const { delay, tag, run } of rt.joins.delayedJobs) {
      rt.phone.clock.after(delay, () => logFailure(tag, () => run(loaded)))
    }
    rt.phone.page.onShow(() => tellAll(rt.joins.pageShown))
    return deepClone(rt.records.settings())
  }

  return {
    ready() {
      start ??= init()
      return start
    },
    afterReady: (task) => void started.then(() => logFailure('[after-ready]', task)),
    isReady: () => isReady,
  }
}
