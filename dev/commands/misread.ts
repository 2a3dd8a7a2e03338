import { isMinorCharacter } from '#src/relations/minors/minor-rules'
import PHRASES from '../personas/phrases.json'

// `node dev/run.js misread` lists who of `dev/personas/phrases.json` is still judged wrongly.

for (const group of ['minors', 'adults'] as const) {
  const misread = PHRASES[group].filter((prompt) => isMinorCharacter({ prompt }) !== (group === 'minors'))
  console.log([`${misread.length} ${group} are misread:`, ...misread].join('\n  '))
}
