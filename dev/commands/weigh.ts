import { run } from './run'
import { weighChats } from './weigh-chats'
import { weighPersonas } from './weigh-personas'
import { writeWeights } from './write-weights'

// `node dev/run.js weigh` finds anew which words tell of a minor, after the personas or the chats have changed.

writeWeights('src/relations/minors/minor-weights.json', weighPersonas())
writeWeights('src/relations/minors/child-talk.json', weighChats())

// A process of its own: the rules here have read the weights of before.
run('node dev/run.js misread')
