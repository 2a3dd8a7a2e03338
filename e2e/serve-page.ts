import { preview } from 'vite'
import type { TestProject } from 'vitest/node'
import { buildPage } from '../dev/commands/run'

declare module 'vitest' {
  interface ProvidedContext {
    pageUrl: string
  }
}

/** Builds the page and serves it while the journeys run. */
export default async function servePage(project: TestProject) {
  if (!buildPage()) throw new Error('The page could not be built.')
  const server = await preview({ preview: { host: '127.0.0.1', port: 0 } })
  project.provide('pageUrl', server.resolvedUrls?.local[0] ?? '')
  return () => server.close()
}
