/** Tells every feature that joined in. One that fails is logged and holds up nobody. */
export const tellAll = <Args extends unknown[]>(listeners: ((...args: Args) => void)[], ...args: Args): void => {
  for (const listener of listeners) {
    try {
      listener(...args)
    } catch (error) {
      console.warn('[joined-feature]', error)
    }
  }
}
