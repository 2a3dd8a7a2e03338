interface LoadedScript {
  /** Null once it has run, or has failed. */
  e: unknown
  /** Nothing once it has run. */
  L: unknown
}

/** What loads the scripts of the built page. The development server has none. */
interface ScriptLoader {
  import(...script: unknown[]): Promise<unknown>
  instantiate(...script: unknown[]): Promise<unknown>
}

const WAITS_MS = [500, 1500]

const loaderOf = ({ System }: { System?: { constructor: { prototype: ScriptLoader } } }) =>
  System?.constructor.prototype

/** The loader has no word for this: it would answer with the same failure until the app is opened anew. */
const forgetFailures = (loader: ScriptLoader): void => {
  const [list] = Object.getOwnPropertySymbols(loader)
  const scripts = (loader as unknown as Record<symbol, Record<string, LoadedScript>>)[list!]!
  for (const [address, { e, L }] of Object.entries(scripts)) if (e === null && L) delete scripts[address]
}

/** On a bad network a late script is tried again, also when somebody asks for it once more. */
export const loadScriptsAgain = (): void => {
  const loader = loaderOf(window as object)
  if (!loader) return
  const { import: load, instantiate } = loader
  loader.import = async function (this: ScriptLoader, ...script) {
    try {
      return await load.apply(this, script)
    } catch (error) {
      forgetFailures(this)
      throw error
    }
  }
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
