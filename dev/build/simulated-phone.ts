import { readFileSync } from 'node:fs'
import { resolve } from 'node:path'
import { build, type Connect, type Plugin, runnerImport } from 'vite'
import { portrait } from '../portraits/portrait.ts'
import { giveAddresses, practiceAddressesScript } from './practice-addresses.ts'

const platformOf = (url = ''): string | undefined => /^\/(?:index\.html)?\?(?:.*&)?phone=(android|ios)\b/.exec(url)?.[1]

let bridge: Promise<string> | undefined

/** One classic script: it has to run before anything else of the page. */
const buildBridge = async (): Promise<string> => {
  const output = await build({
    configFile: false,
    logLevel: 'warn',
    build: { write: false, lib: { entry: resolve('dev/phone/browser/bridge.ts'), formats: ['iife'], name: 'bridge' } },
  })
  const [result] = output as { output: { code: string }[] }[]
  return result?.output[0]?.code ?? ''
}

const bridgeScript = () => {
  bridge ??= buildBridge()
  return bridge
}

/** Every browser has phones of its own, by this cookie. */
const giveCookie: Connect.NextHandleFunction = (request, response, next) => {
  if (platformOf(request.url) && !request.headers.cookie?.includes('simulated-phone=')) {
    const id = Math.random().toString(36).slice(2)
    response.setHeader('set-cookie', `simulated-phone=${id}; Path=/; Max-Age=31536000; SameSite=Lax; HttpOnly`)
  }
  next()
}

/** `/android` and `/ios`: on a computer's wide window the phone keeps the size of one. */
const sendFrame: Connect.NextHandleFunction = (request, response, next) => {
  const [, platform] = /^\/(android|ios)$/.exec(request.url ?? '') ?? []
  if (!platform) return next()
  response.setHeader('content-type', 'text/html')
  response.end(readFileSync('dev/phone/browser/frame.html', 'utf8').replace('PLATFORM', platform))
}

/** `npm start` names its practice model here. */
const firstRole = (): string => {
  const model = process.env.PRACTICE_MODEL
  if (!model) return ''
  const script = readFileSync('dev/build/first-role.js', 'utf8')
  return `<script>${script.replace('PRACTICE_MODEL', model).replace('PORTRAIT', portrait('shenyan'))}</script>`
}

/** What the servers put before the page; a build has none of it. */
const withScripts = (page: string, url?: string): string => {
  const platform = platformOf(url)
  const bridge = platform ? `<script src="/_phone/${platform}/bridge.js"></script>` : ''
  // Behind the encoding: a browser looks for it in the first kilobyte only, and reads these scripts by it.
  return page.replace(/<meta charset[^>]*>/, (meta) => `${meta}${practiceAddressesScript}${bridge}${firstRole()}`)
}

/** `/?phone=android` and `/?phone=ios` run the page in a simulated phone, on both servers. No build holds any of it. */
export const simulatedPhone = (): Plugin => {
  const usePhones = async (middlewares: Connect.Server) => {
    // Only servers load it; a build reads this file too.
    const { module } = await runnerImport<typeof import('#dev/phone/browser/server')>('./dev/phone/browser/server.ts')
    middlewares.use(giveCookie)
    middlewares.use(giveAddresses)
    middlewares.use(sendFrame)
    middlewares.use(module.createPhoneServer(bridgeScript))
  }
  return {
    name: 'simulated-phone',
    apply: (_config, { command, isPreview }) => command === 'serve' || Boolean(isPreview),
    configureServer: ({ middlewares }) => usePhones(middlewares),
    transformIndexHtml: (page, { originalUrl }) => withScripts(page, originalUrl),
    configurePreviewServer: async ({ middlewares, config }) => {
      await usePhones(middlewares)
      // The web's storage without the app, for tests and measures.
      middlewares.use('/beside', (_request, response) =>
        response.setHeader('content-type', 'text/html; charset=utf-8').end(),
      )
      middlewares.use((request, response, next) => {
        if (!/^\/(?:index\.html)?(?:\?|$)/.test(request.url ?? '')) return next()
        const page = readFileSync(resolve(config.root, config.build.outDir, 'index.html'), 'utf8')
        response.setHeader('content-type', 'text/html')
        response.end(withScripts(page, request.url))
      })
    },
  }
}
