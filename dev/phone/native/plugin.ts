/**
 * A plugin's native half: its methods without the bridge. `share` is 1, or less when the power
 * goes while the method runs; only methods listed in `inParts` are then run at all.
 */
export type NativePlugin<Plugin> = {
  [Method in keyof Plugin as Method extends 'addListener' | 'removeAllListeners'
    ? never
    : Method]?: Plugin[Method] extends (...given: infer Given) => Promise<infer Answer>
    ? (options: NonNullable<Given[0]>, share: number) => Answer | Promise<Answer>
    : never
}

/** Fails as a native plugin does: with a message and a code. */
export const refuse = (message: string, code?: string): never => {
  throw Object.assign(new Error(message), code ? { code } : {})
}
