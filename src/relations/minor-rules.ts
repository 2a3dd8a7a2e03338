import { recordOf, textOf } from '../runtime/basics/value-rules'
import type { Character, Settings } from '../runtime/types'
import { agesIn, notesTellOfMinor } from './minor-notes-rules'
import { describesMinor, NUMERAL } from './minor-words-rules'

/** Where the app is told who somebody is, and whether that is a minor. */

/** For every prompt in which a minor takes part. */
export const MINOR_RULE =
  '【未成年】按设定，你、TA 或其他参与的角色里，有人还没有成年。你们之间没有任何与性有关的内容，也没有身体上的暧昧或挑逗：话语、动作、语音、图片里都没有，不管谁提起、用什么理由。话题往那边走，就自然而坚定地带开。'

/** Stands in a description for what was found out otherwise than by its words. */
const MINOR = '未成年'

const personaText = (character: unknown): string => {
  const { underage, isMinor, name, prompt, description, userRemark, worldProfile } = recordOf(character)
  const { identity, secondaryIdentity } = recordOf(worldProfile)
  const flagged = underage === true || isMinor === true ? MINOR : ''
  return [flagged, name, prompt, description, userRemark, identity, secondaryIdentity].map(textOf).join('\n')
}

/** Takes a role's character as stored, whatever it holds. */
export const isMinorCharacter = (character: unknown): boolean => describesMinor(personaText(character))

/** The user's own child or pet, as in 有个三岁的女儿, says nothing of the user's age. */
const DEPENDANT = new RegExp(
  `[有养带][了着]?一?[个只条][${NUMERAL}]+岁半?大?的?(?:儿子|女儿|孩子|宝宝|.?[猫狗](?![娘耳系]))`,
  'g',
)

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
  const names = [name, userProfile.name]
  const memories = `${memory}\n${sharedMemory.content}`
  const links = relationships.map(({ background }) => background).join('\n')
  const noted = notesTellOfMinor(memories, names, { pronounsAreOurs: true }) || notesTellOfMinor(links, names)
  const told = [...agesIn(`${memories}\n${links}`, names), ...(noted ? [MINOR] : [])]
  const user = `${userProfile.personality}\n${userProfile.background}`.replace(DEPENDANT, '')
  return [personaText(character), user, ...linked, ...told].join('\n')
}

/** Whether a minor takes part: the role, or the user. Then nothing sexual may happen, anywhere. */
export const involvesMinor = (...persons: Parameters<typeof describedPersons>): boolean =>
  describesMinor(describedPersons(...persons))
