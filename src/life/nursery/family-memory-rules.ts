import { escapeRegExp } from '#src/runtime/basics/text-rules'
import type { Baby } from '../types'

/** Before that year no home had a baby, whatever the phone's clock said. */
const FIRST_BIRTHS = 2026

/** So young is nobody who talks here. */
const AGE = '[1-4一二两三四]周?岁'
const NOW = '(?:今年|现在|目前|已经|刚刚|[才刚满快有也])*'
const OTHER_CLAUSES = '[^,，。；\\n]*(?:[,，。；](?!用户|[我你])[^,，。；\\n]*)*?'

/**
 * What a role remembers of the home's baby says nothing of the role's or the user's own age. Only these go: a whole
 * clause that tells such an age, or the baby's own year of birth, after one that names the baby; and the age in
 * 给1岁的糯糯买奶粉. Whoever is named anew, or called the baby's sister, is not the baby.
 */
export const withoutBabyAges = (memories: string, babies: Pick<Baby, 'name' | 'bornAt'>[]): string => {
  if (!babies.length) return memories
  const baby = `(?:${['宝宝', ...babies.map(({ name }) => escapeRegExp(name))].join('|')})`
  const years = babies.map(({ bornAt }) => Math.max(FIRST_BIRTHS, new Date(bornAt).getFullYear())).join('|')
  const told = `${NOW}${AGE}[半多大了啦]*|(?:出?生于)?(?:${years})年[\\d月日号]*(?:出?生的?)?`
  const clause = new RegExp(
    `(${baby}(?!的?[哥姐弟妹朋同]|一样)${OTHER_CLAUSES})[,，。；]\\s*(?:[她他]是?|ta)?(?:${told})(?=$|[,，。；！!\\s])`,
    'gm',
  )
  const object = new RegExp(`([给抱喂哄带陪看])${AGE}半?大?的?(?=${baby})`, 'g')
  return memories.replace(clause, '$1').replace(object, '$1')
}
