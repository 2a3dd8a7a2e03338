// Installs the packages when some are missing or of another version; so it can use none itself.
import { spawnSync } from 'node:child_process'
import { existsSync, lstatSync, readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'

const stop = (sentence) => {
  console.error(`\n${sentence}\n`)
  process.exit(1)
}

const packagesIn = (lockFile) => (existsSync(lockFile) ? JSON.parse(readFileSync(lockFile, 'utf8')).packages : {})

process.chdir(fileURLToPath(new URL('..', import.meta.url)))

const installed = packagesIn('node_modules/.package-lock.json')
const missing = Object.entries(packagesIn('package-lock.json')).some(
  ([path, { version, optional }]) => path !== '' && !optional && installed[path]?.version !== version,
)

if (missing) {
  if (existsSync('node_modules') && lstatSync('node_modules').isSymbolicLink())
    stop('Packages are missing, and node_modules is a link: install them where it leads.')
  console.log('Installing packages …')
  const { status } = spawnSync('npm ci --include=dev', { shell: true, stdio: ['ignore', 'inherit', 'inherit'] })
  if (status !== 0) stop('The packages could not be installed; npm says above why.')
}
