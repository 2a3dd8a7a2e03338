interface Bridge {
  nativePromise(plugin: string, method: string, options?: { key?: string; value?: string }): Promise<unknown>
}

/** Or a role with a model would post a moment by chance, whenever the app starts or comes back. */
export const noMomentDue = () => ({ 'vemo-last-auto-moment': String(Date.now()) })

/** Runs in the page. */
export const storeTexts = async (texts: Record<string, string>) => {
  const bridge = window.simulatedPhone && (window as { Capacitor?: Bridge }).Capacitor
  const call = bridge?.nativePromise
  // The app that still runs may save by itself, as a new iPhone does its push tokens: not over these records.
  const isOverRecord = (key = '') => key.startsWith('morvik-agent-') && key in texts
  if (bridge && call) {
    bridge.nativePromise = async (plugin, method, options) =>
      method === 'set' && isOverRecord(options?.key) ? undefined : call(plugin, method, options)
  }
  for (const [key, value] of Object.entries(texts)) {
    if (call) {
      await call('Preferences', 'set', { key, value })
      continue
    }
    const opening = indexedDB.open('vemo-preferences')
    await new Promise((resolve) => {
      opening.onsuccess = resolve
    })
    const change = opening.result.transaction('texts', 'readwrite')
    change.objectStore('texts').put(value, key)
    await new Promise((resolve) => {
      change.oncomplete = resolve
    })
    opening.result.close()
  }
}
