import type { PluginEvents } from '../plugin-events'

const answer = (target: object, name: string, value: () => unknown) =>
  Object.defineProperty(target, name, { configurable: true, get: value })

/** Whether the page is in front and online follows the simulated phone, as far as the page can tell. */
export const createPageState = (events: PluginEvents) => {
  let online = true
  answer(navigator, 'onLine', () => online)

  events.listen('App', 'appStateChange', (data) => {
    const { isActive } = data as { isActive: boolean }
    answer(document, 'hidden', () => !isActive)
    answer(document, 'visibilityState', () => (isActive ? 'visible' : 'hidden'))
    document.dispatchEvent(new Event('visibilitychange'))
  })

  return {
    online: () => online,
    setOnline: (next: boolean) => {
      online = next
      window.dispatchEvent(new Event(online ? 'online' : 'offline'))
    },
  }
}
