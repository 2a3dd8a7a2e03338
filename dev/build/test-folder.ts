import { spawn } from 'node:child_process'
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/** Test workers are ended without a last word, so what they leave in the temporary folder goes here. */
export const setup = () => {
  process.env.TMPDIR = mkdtempSync(join(tmpdir(), 'vemo-tests-'))
}

export const teardown = () => {
  // Simulated phones leave some ten thousand files. Nobody waits until they are gone.
  const remove = "require('node:fs').rmSync(process.env.TMPDIR, { recursive: true, force: true })"
  spawn(process.execPath, ['-e', remove], { detached: true, stdio: 'ignore' }).unref()
}
