type Texts = Record<string, string>

interface Bridge {
  nativePromise(plugin: string, method: string, options: object): Promise<unknown>
}

interface Tab {
  visit(url: string): Promise<unknown>
  evaluate(script: (texts: Texts) => Promise<void>, texts: Texts): Promise<void>
}

/** Or a role with a model would post a moment by chance, whenever the app starts or comes back. */
export const noMomentDue = () => ({ 'vemo-last-auto-moment': String(Date.now()) })

/** Runs in the page. Not for the two records, which a running app saves over: they go through `restartWith`. */
export const storeTexts = async (texts: Texts) => {
  const bridge = window.simulatedPhone && (window as { Capacitor?: Bridge }).Capacitor
  for (const [key, value] of Object.entries(texts)) {
    if (bridge) {
      await bridge.nativePromise('Preferences', 'set', { key, value })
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

/** Runs beside the app. What Android has saved lies in files, which it would prefer to the preferences. */
const forgetSavedFiles = async () => {
  const { nativePromise } = (window as { Capacitor?: Bridge }).Capacitor!
  await nativePromise('Preferences', 'remove', { key: 'vemo-large-store-v1' })
  await nativePromise('Filesystem', 'rmdir', { path: 'vemo-store', directory: 'DATA', recursive: true }).catch(
    ({ message }: Error) => {
      if (!/does not exist/.test(message)) throw new Error(message)
    },
  )
}

/** Leaves the app, stores the texts while no app runs, and opens it again. */
export const restartWith = async (tab: Tab, address: string, texts: Texts): Promise<void> => {
  const { origin, searchParams } = new URL(address)
  const platform = searchParams.get('phone')
  await tab.visit(platform ? `${origin}/_phone/${platform}/beside` : `${origin}/beside`)
  if (platform === 'android') await tab.evaluate(forgetSavedFiles, {})
  await tab.evaluate(storeTexts, texts)
  await tab.visit(address)
}
