/** What loads the scripts of the built page. The development server has none. */
interface ScriptLoader {
  instantiate(...script: unknown[]): Promise<unknown>
}

const WAITS_MS = [500, 1500]

const loaderOf = ({ System }: { System?: { constructor: { prototype: ScriptLoader } } }) =>
  System?.constructor.prototype

/** On a bad network a late script is tried again: once it has failed, it is lost until the app is opened anew. */
export const loadScriptsAgain = (): void => {
  const loader = loaderOf(window as object)
  if (!loader) return
  const { instantiate } = loader
  loader.instantiate = async function (this: ScriptLoader, ...script) {
    for (const wait of WAITS_MS) {
      try {
        return await instantiate.apply(this, script)
      } catch {
        await new Promise((resolve) => setTimeout(resolve, wait))
      }
    }
    return instantiate.apply(this, script)
  }
}
