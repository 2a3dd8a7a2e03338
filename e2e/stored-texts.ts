import type { PreferencesPlugin } from '@capacitor/preferences'

/** Or a role with a model would post a moment by chance, whenever the app starts or comes back. */
export const noMomentDue = () => ({ 'vemo-last-auto-moment': String(Date.now()) })

/** Runs in the page. */
export const storeTexts = async (texts: Record<string, string>) => {
  const { Capacitor } = window as { Capacitor?: { Plugins: { Preferences?: PreferencesPlugin } } }
  const preferences = window.simulatedPhone && Capacitor?.Plugins.Preferences
  for (const [key, value] of Object.entries(texts)) {
    if (preferences) {
      await preferences.set({ key, value })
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
