// `node dev/run.js NAME` runs dev/commands/NAME.ts. Written so that even a very old Node.js can say it is too old.
const [major, minor] = process.versions.node.split('.').map(Number)
const commands = ['start', 'test', 'dev', 'check', 'bench', 'picture', 'weigh', 'misread']
const name = process.argv[2]

if (!commands.includes(name)) {
  console.error(`\nUse it as node dev/run.js NAME, with one of these names: ${commands.join(', ')}.\n`)
  process.exitCode = 1
} else if (major > 22 || (major === 22 && minor >= 12) || (major === 20 && minor >= 19)) {
  import('./install.js')
    .then(() => import('vite'))
    .then(({ runnerImport }) => runnerImport(`./dev/commands/${name}.ts`))
} else {
  console.error(`\nNode.js 20.19, 22.12 or newer is needed; this is ${process.versions.node}.\n`)
  process.exitCode = 1
}
