import type { Settings, SettingsPatch } from '#src/runtime/types'
import type { ChildHint } from '../types'
import { ageIn, keptLine, keptWords } from './own-words-rules'

/** The user is asked above the chat whether he is 18, and has not answered yet. */
export const isOpenDoubt = (hint: ChildHint | undefined): hint is ChildHint =>
  hint !== undefined && !hint.isPlain && !hint.ofAge

const linesOf = ({ sharedMemory }: Pick<Settings, 'sharedMemory'>): string[] => sharedMemory.content.split('\n')

export const isKept = (settings: Pick<Settings, 'sharedMemory'>, words: string): boolean =>
  linesOf(settings).includes(keptLine(words))

/** The shared memory with the user's own words at its end, where the rule for minors finds them for every role. */
export const withOwnWords = ({ sharedMemory }: Pick<Settings, 'sharedMemory'>, words: string): SettingsPatch => ({
  sharedMemory: { ...sharedMemory, content: [sharedMemory.content, keptLine(words)].filter(Boolean).join('\n') },
})

/** A shared memory from elsewhere, with what the user has plainly said of himself on this phone. */
export const keepOwnWords = (content: string, own: Pick<Settings, 'sharedMemory'>): string => {
  const isLacking = (line: string) => ageIn(keptWords(line)) !== '' && !content.split('\n').includes(line)
  return [content, ...linesOf(own).filter(isLacking)].filter(Boolean).join('\n')
}

/** 满了. A line that an earlier version took for a child's would go on telling the roles so. */
export const answeredOfAge = (settings: Settings): SettingsPatch => {
  const { sharedMemory, childHint } = settings
  const content = linesOf(settings).filter((line) => line !== keptLine(childHint!.words))
  return {
    childHint: { ...childHint!, ofAge: true },
    sharedMemory: { ...sharedMemory, content: content.join('\n') },
  }
}

/** 还没有. What was confirmed before was not true. */
export const answeredMinor = (settings: Settings): SettingsPatch => ({
  ...withOwnWords(settings, '我还没满18岁'),
  childHint: undefined,
  desireAdultConfirmed: false,
  bleDevice: { ...settings.bleDevice, adultConfirmed: false },
})

/** 知道了. Whoever has once answered that he is 18 is not asked again, also after he has deleted the line. */
export const toldOwnWords = ({ childHint }: Pick<Settings, 'childHint'>): SettingsPatch => ({
  childHint: childHint?.ofAge ? { ...childHint, isPlain: false } : undefined,
})
