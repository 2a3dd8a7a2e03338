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
