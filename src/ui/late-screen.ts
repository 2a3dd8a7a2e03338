/** A screen that is loaded and made when it is first asked for. One that could not be loaded is tried again. */
export const lateScreen = <Screen>(load: () => Promise<Screen>): (() => Promise<Screen>) => {
  let screen: Promise<Screen> | undefined
  return () => {
    screen ??= load().catch((error) => {
      screen = undefined
      throw error
    })
    return screen
  }
}

/** Puts a late screen's own `name.html?raw` into the page. Never give it a text from anywhere else. */
export const addMarkup = (markup: string): void => {
  // biome-ignore lint/plugin: the one place where the app's own markup files come in.
  document.body.insertAdjacentHTML('beforeend', markup)
}
