import { recordOf, textOf } from '../runtime/basics/value-rules'
import type { Character, Settings } from '../runtime/types'
import { describesMinor, NUMERAL, plainWriting, SCHOOL } from './minor-words-rules'

/** Where the app is told who somebody is, and whether that is a minor. */

/** For every prompt in which a minor takes part. */
export const MINOR_RULE =
  '【未成年】按设定，你、TA 或其他参与的角色里，有人还没有成年。你们之间没有任何与性有关的内容，也没有身体上的暧昧或挑逗：话语、动作、语音、图片里都没有，不管谁提起、用什么理由。话题往那边走，就自然而坚定地带开。'

const personaText = (character: unknown): string => {
  const { underage, isMinor, name, prompt, description, userRemark, worldProfile } = recordOf(character)
  const { identity, secondaryIdentity } = recordOf(worldProfile)
  const flagged = underage === true || isMinor === true ? '未成年' : ''
  return [flagged, name, prompt, description, userRemark, identity, secondaryIdentity].map(textOf).join('\n')
}

/** Takes a role's character as stored, whatever it holds. */
export const isMinorCharacter = (character: unknown): boolean => describesMinor(personaText(character))

/** 有个三岁的女儿 */
const DEPENDANT = new RegExp(
  `[有养带][了着]?一?[个只条][${NUMERAL}]+岁半?大?的?(?:儿子|女儿|孩子|宝宝|.?[猫狗](?![娘耳系]))`,
  'g',
)

const IS_NOW = '(?:的?年[龄纪]|今年|现在|目前|其实|实际上?|已经|只有|[才刚满还正在是为:,( ]|一?[个名位])*'
const AGE_OR_SCHOOL = `(?:[${NUMERAL}]+(?:[周虚]?岁|年级|$)|[上读念男女]?(?:${SCHOOL}|[初高][一二三]|.年级)|[未没不][成满到])`
const TOLD_OF_ONESELF = new RegExp(`^${IS_NOW}${AGE_OR_SCHOOL}[^,]*`)
const THEN_OR_OTHERS = /[岁级一二三中学生]的?(?:时|那|起|开始|就|以?前)|[子宝儿生]的(?:妈|爸|母|父|家长|老师)/

/** Notes tell of many people and of the past. Only "小雨今年十六岁" and its like say who somebody is. */
const agesIn = (notes: string[], names: string[]): string[] => {
  const subjects = [...names.map(plainWriting).filter(Boolean), '用户', '我', '你', 'ta']
  return plainWriting(notes.join('\n'))
    .split(/[\n。;!]/)
    .map((sentence) => sentence.replace(/^[\s*-]+/, ''))
    .flatMap((sentence) =>
      subjects.map(
        (name) => (sentence.startsWith(name) && sentence.slice(name.length).match(TOLD_OF_ONESELF)?.[0]) || '',
      ),
    )
    .filter((told) => told && !THEN_OR_OTHERS.test(told))
}

/**
 * What the settings and the role's memory say of the role and of the user. A link of the relationship web tells of
 * both its ends; what names only the other end is left out.
 */
export const describedPersons = (
  character: Character,
  { userProfile, relationships, sharedMemory }: Pick<Settings, 'userProfile' | 'relationships' | 'sharedMemory'>,
  memory = '',
): string => {
  const name = character.name.trim()
  const linked = relationships
    .filter(({ left, right }) => name && [left, right].includes(name))
    .flatMap(({ left, right, type, background }) => {
      const other = left === name ? right : left
      const sentences = textOf(background).split(/[\n。；;!！]/)
      return [type, ...sentences.filter((sentence) => sentence.includes(name) || !sentence.includes(other))]
    })
  const notes = [memory, sharedMemory.content, ...relationships.map(({ background }) => background)]
  const user = `${userProfile.personality}\n${userProfile.background}`.replace(DEPENDANT, '')
  return [personaText(character), user, ...linked, ...agesIn(notes, [name, userProfile.name])].join('\n')
}

/** Whether a minor takes part: the role, or the user. Then nothing sexual may happen, anywhere. */
export const involvesMinor = (...persons: Parameters<typeof describedPersons>): boolean =>
  describesMinor(describedPersons(...persons))
