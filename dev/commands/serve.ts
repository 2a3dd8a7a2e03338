import { once } from 'node:events'
import { createServer as createProbe } from 'node:net'
import { createServer, preview } from 'vite'
import { addressCookie } from '#dev/services/addresses'
import { PRACTICE_SERVICES } from '#dev/services/all'
import { startModelService } from '#dev/services/model/service'
import { buildPage, stop } from './run'

const explainPort = (port: number) => (error: { code?: string; message: string }) => {
  if (error.code === 'EACCES' || error.code === 'ERR_SOCKET_BAD_PORT')
    return stop('PORT must be a number from 1024 to 65534, for example PORT=5000 npm start.')
  if (error.code !== 'EADDRINUSE' && !error.message.includes('already in use')) throw error
  return stop(
    `Port ${port} is taken: end the program that uses it, or choose another, for example PORT=5000 npm start.`,
  )
}

/** Building takes a while; a port that is taken is told before. */
const requireFree = async (port: number) => {
  const probe = createProbe().listen(port, '127.0.0.1')
  await once(probe, 'listening')
  await once(probe.close(), 'close')
}

/** Serves the page, built or with live reload, and the practice services beside it. */
export const serve = async (page: 'built' | 'live') => {
  const port = Number(process.env.PORT || 4173)
  const address = { host: '127.0.0.1', port, strictPort: true }
  await requireFree(port).catch(explainPort(port))
  const model = await startModelService({ port: port + 1, tokensPerSecond: 30 }).catch(explainPort(port + 1))
  const services = await Promise.all(PRACTICE_SERVICES.map(async ({ start, use }) => ({ ...(await start()), use })))
  Object.assign(process.env, {
    PRACTICE_MODEL: model.baseUrl,
    PRACTICE_ADDRESSES: JSON.stringify(services.map(addressCookie)),
    KEEP_PHONES: 'yes',
  })

  if (page === 'built') {
    console.log('Building the page …')
    if (!buildPage()) process.exit(1)
    await preview({ preview: address }).catch(explainPort(port))
  } else {
    const server = await createServer({ server: address })
    await server.listen().catch(explainPort(port))
  }

  const url = `http://127.0.0.1:${port}/`
  console.log(`
vemo is running:

  web      ${url}
  Android  ${url}android
  iPhone   ${url}ios${page === 'live' ? `\n  parts    ${url}dev/parts.html` : ''}

Practice model: ${model.baseUrl} (any key)
Practice servers, which only these pages reach and which forget everything when they end:

${services.map(({ address, use }) => `  ${address.padEnd(24)} ${use}`).join('\n')}

Ctrl+C ends them all.
`)
}
