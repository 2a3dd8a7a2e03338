import { Capacitor } from '@capacitor/core'
import type { PageLife } from '../phone'

const LOCK = 'vemo-page'
/** For how long a page that is just being left may still hold the lock. */
const takeOverMs = 500

/**
 * Two pages over the same records would undo each other's saves: a page of the web build waits until
 * it is the only one. Web views of the phone apps are alone, and old browsers know no locks.
 */
const becomeOnlyPage = (onWaiting: () => void): Promise<void> => {
  if (Capacitor.isNativePlatform() || !navigator.locks) return Promise.resolve()
  return new Promise((resolve) => {
    let timer: ReturnType<typeof setTimeout> | undefined
    const hold = () => {
      clearTimeout(timer)
      resolve()
      return new Promise(() => {})
    }
    // Asked first whether it is free: a slow answer alone does not mean that another page has it.
    void navigator.locks.request(LOCK, { ifAvailable: true }, (lock) => {
      if (lock) return hold()
      timer = setTimeout(onWaiting, takeOverMs)
      return navigator.locks.request(LOCK, hold)
    })
  })
}

/** A message comes at once where a timer would wait for some milliseconds. */
const breathe = (): Promise<void> => {
  if (document.hidden) return Promise.resolve()
  return new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = () => {
      port1.close()
      resolve()
    }
    port2.postMessage(null)
  })
}

/** `onWaiting` runs when the app is open in another page, which has to be closed first. */
export const createPageLife = (onWaiting: () => void): PageLife => {
  const alone = becomeOnlyPage(onWaiting)
  const onVisibility = (hidden: boolean) => (listener: () => void) =>
    document.addEventListener('visibilitychange', () => {
      if (document.hidden === hidden) listener()
    })
  return {
    alone: () => alone,
    hidden: () => document.hidden,
    online: () => navigator.onLine,
    breathe,
    onHide: onVisibility(true),
    onShow: onVisibility(false),
    onLeave: (listener) => window.addEventListener('pagehide', listener),
    onOnline: (listener) => window.addEventListener('online', listener),
    onOffline: (listener) => window.addEventListener('offline', listener),
    guardLeaving: (busy, finish) => {
      // The phone apps go on when their page is hidden; there the question would only be in the way.
      if (Capacitor.isNativePlatform()) return
      window.addEventListener('beforeunload', (event) => {
        if (!busy()) return
        finish()
        event.preventDefault()
        event.returnValue = true
      })
    },
  }
}
