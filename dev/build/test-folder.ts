import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/** Test workers are ended without a last word, so what they leave in the temporary folder goes here. */
export const setup = () => {
  process.env.TMPDIR = mkdtempSync(join(tmpdir(), 'vemo-tests-'))
}

export const teardown = () => {
  rmSync(process.env.TMPDIR ?? '', { recursive: true, force: true })
}
