import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { type AddressInfo, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { onTestFinished, vi } from 'vitest'

/** WebDriver waits for nothing by itself: this tries again until nothing is thrown. */
export const eventually = <Answer>(attempt: () => Promise<Answer>) =>
  vi.waitFor(attempt, { timeout: 60_000, interval: 50 })

const freePort = async () => {
  const server = createServer().listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  await once(server.close(), 'close')
  return port
}

/** Starts the driver on a screen of its own. Both end with the test, and also when the test's process is killed. */
const startDriver = async (): Promise<string> => {
  const home = mkdtempSync(join(tmpdir(), 'vemo-webkit-'))
  mkdirSync(join(home, 'gtk-3.0'))
  // The tool bar would keep the window wider than a phone.
  writeFileSync(join(home, 'gtk-3.0/gtk.css'), 'button, entry { min-width: 0; padding: 0 }')
  const port = await freePort()
  const driver = `xvfb-run -a -s '-screen 0 1280x1024x24' WebKitWebDriver --host=127.0.0.1 --port=${port}`
  // The shell leads a process group, and ends all of it when its input closes.
  const group = spawn('sh', ['-c', `${driver} & read end; kill 0`], {
    detached: true,
    stdio: ['pipe', 'ignore', 'ignore'],
    env: {
      PATH: process.env.PATH,
      HOME: home,
      TMPDIR: home,
      XDG_CONFIG_HOME: home,
      TZ: 'Asia/Shanghai',
      // Or a session bus is started, which outlives the group.
      DBUS_SESSION_BUS_ADDRESS: 'disabled:',
    },
  })
  const ended = once(group, 'exit')
  onTestFinished(async () => {
    group.stdin.end()
    await ended
    rmSync(home, { recursive: true, force: true, maxRetries: 10 })
  })
  const address = `http://127.0.0.1:${port}`
  await eventually(() => fetch(`${address}/status`))
  return address
}

const ask = async (url: string, body?: object) => {
  const response = await fetch(url, body && { method: 'POST', body: JSON.stringify(body) })
  const { value } = await response.json()
  if (!response.ok) throw new Error(`${value.error}: ${value.message}`)
  return value
}

const ESCAPE = '\uE00C'

/** A window of WebKit as wide as a phone. */
export const openWebKit = async () => {
  const driver = await startDriver()
  const { sessionId } = await ask(`${driver}/session`, { capabilities: {} })
  const call = (path: string, body?: object) => ask(`${driver}/session/${sessionId}/${path}`, body)
  await call('timeouts', { script: 60_000 })
  await call('window/rect', { width: 390, height: 900 })

  const element = async (selector: string) =>
    `element/${Object.values(await call('element', { using: 'css selector', value: selector }))[0]}`

  return {
    visit: (url: string) => call('url', { url }),
    reload: () => call('refresh', {}),
    /** The function runs in the page and knows nothing but its arguments. */
    evaluate: <Args extends unknown[], Answer>(
      script: (...args: Args) => Answer,
      ...args: Args
    ): Promise<Awaited<Answer>> => call('execute/sync', { script: `return (${script})(...arguments)`, args }),
    click: async (selector: string) => call(`${await element(selector)}/click`, {}),
    type: async (selector: string, text: string) => call(`${await element(selector)}/value`, { text }),
    pressEscape: () =>
      call('actions', {
        actions: [{ type: 'key', id: 'keys', actions: ['keyDown', 'keyUp'].map((type) => ({ type, value: ESCAPE })) }],
      }),
    picture: async () => Buffer.from(await call('screenshot'), 'base64'),
  }
}

export type WebKit = Awaited<ReturnType<typeof openWebKit>>
