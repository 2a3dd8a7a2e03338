/**
 * What has just come into the page is laid out before it opens: both at once would keep a slow phone from answering.
 * A hidden page has no frames.
 */
const laidOut = (): Promise<void> =>
  new Promise((resolve) => {
    if (document.hidden) return resolve()
    requestAnimationFrame(() => setTimeout(resolve))
    setTimeout(resolve, 100)
  })

/** A screen that is loaded and made when it is first asked for; after a failure, when it is asked for again. */
export const lateScreen = <Screen>(load: () => Promise<Screen>): (() => Promise<Screen>) => {
  let screen: Promise<Screen> | undefined
  return () => {
    screen ??= load()
      .then((made) => laidOut().then(() => made))
      .catch((error) => {
        console.error('[late-screen]', error)
        screen = undefined
        throw new Error('暂时打不开，检查网络后再试，或重新打开应用')
      })
    return screen
  }
}

/** Puts a late screen's own `name.html?raw` into the page. Never give it a text from anywhere else. */
export const addMarkup = (markup: string): void => {
  // biome-ignore lint/plugin: the one place where the app's own markup files come in.
  document.body.insertAdjacentHTML('beforeend', markup)
}
