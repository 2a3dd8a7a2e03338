import { escapeRegExp } from '../../runtime/basics/text-rules'
import type { Baby } from '../types'

const AGE_OF_A_LITTLE_ONE = '[1-4一二两三四](?:岁半?|周岁)'
const NOW = '(?:今年|现在|目前|已经|刚刚|[才刚满快有])*'

/**
 * What a role remembers of the home's baby says nothing of the role's or the user's own age. Only an age under five
 * goes, only in a line that names the baby, and never one that stands right after somebody else.
 */
export const withoutBabyAges = (memories: string, babies: Pick<Baby, 'name'>[]): string => {
  if (!babies.length) return memories
  const baby = ['宝宝', ...babies.map(({ name }) => escapeRegExp(name))].join('|')
  const speaksOfBaby = new RegExp(baby)
  const itsAge = new RegExp(`(^|[,，。.;；、!！?？\\s]|${baby})(?:[她他]|ta)?${NOW}${AGE_OF_A_LITTLE_ONE}`, 'gi')
  const ageBefore = new RegExp(`${AGE_OF_A_LITTLE_ONE}的?(?=${baby})`, 'g')
  return memories
    .split('\n')
    .map((line) => (speaksOfBaby.test(line) ? line.replace(itsAge, '$1').replace(ageBefore, '') : line))
    .join('\n')
}
