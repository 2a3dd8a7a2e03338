import { logFailure } from './log-failure'

/** Tells every feature that joined in. One that fails is logged and holds up nobody. */
export const tellAll = <Args extends unknown[]>(listeners: ((...args: Args) => unknown)[], ...args: Args): void => {
  for (const listener of listeners) void logFailure('[joined-feature]', () => listener(...args))
}
