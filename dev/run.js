// `node dev/run.js NAME` runs dev/commands/NAME.ts. Written so that even a very old Node.js can say it is too old.
const [major, minor] = process.versions.node.split('.').map(Number)

if (major > 22 || (major === 22 && minor >= 12) || (major === 20 && minor >= 19)) {
  import('./install.js')
    .then(() => import('vite'))
    .then(({ runnerImport }) => runnerImport(`./dev/commands/${process.argv[2]}.ts`))
} else {
  console.error(`\nNode.js 20.19, 22.12 or newer is needed; this is ${process.versions.node}.\n`)
  process.exitCode = 1
}
