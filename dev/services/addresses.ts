import type { PracticeService } from './practice-service'

// A browser carries a cookie for each practice service that it can reach, with the port behind the https address.
// So every journey has services of its own, and page and phone both find them.

export const addressCookie = ({ address, port }: Pick<PracticeService, 'address' | 'port'>) => ({
  name: new URL(address).host,
  value: `${port}`,
})

/** Where a request really goes; the address itself when it belongs to no practice service. */
export const localAddress = (url: string, cookies = ''): string =>
  url.replace(/^https:\/\/([\w.-]+)(?=\/)/, (origin, host) => {
    const port = new RegExp(`(?:^|; )${host}=(\\d+)`).exec(cookies)?.[1]
    return port ? `http://127.0.0.1:${port}` : origin
  })
