import { recordOf, textOf } from '#src/runtime/basics/value-rules'
import type { Character, Settings } from '#src/runtime/types'
import { agesIn, notesTellOfMinor } from './minor-notes-rules'
import { describesMinor, NUMERAL } from './minor-words-rules'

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

/** The user's own child or pet, as in 有个三岁的女儿, says nothing of the user's age. */
const DEPENDANT = new RegExp(
  `[有养带][了着]?一?[个只条][${NUMERAL}]+岁半?大?的?(?:儿子|女儿|孩子|宝宝|.?[猫狗](?![娘耳系]))`,
  'g',
)

/** A memory of a group begins with the group's title. What follows is read as a line of its own. */
const GROUP_HEADING = /【群聊「.*?」】/g

/** All that the settings and the role's memory say of the role and of the user. Cheap to gather, unlike to judge. */
export const describedPersons = (
  character: Character,
  { userProfile, relationships, sharedMemory }: Pick<Settings, 'userProfile' | 'relationships' | 'sharedMemory'>,
  memory = '',
) => ({
  roleName: character.name.trim(),
  persona: personaText(character),
  userName: userProfile.name,
  user: `${userProfile.personality}\n${userProfile.background}`,
  memories: `${memory.replace(GROUP_HEADING, '$&\n')}\n${sharedMemory.content}`,
  relationships,
})

/** A link of the relationship web tells of both its ends; what names only the other end is left out. */
const linkedWith = (name: string, relationships: Settings['relationships']): string[] =>
  relationships
    .filter(({ left, right }) => name && [left, right].includes(name))
    .flatMap(({ left, right, type, background }) => {
      const other = left === name ? right : left
      const sentences = textOf(background).split(/[\n。；;!！]/)
      return [type, ...sentences.filter((sentence) => sentence.includes(name) || !sentence.includes(other))]
    })

export const isEitherMinor = (persons: ReturnType<typeof describedPersons>): boolean => {
  const { roleName, persona, userName, user, memories, relationships } = persons
  const names = [roleName, userName]
  const links = relationships.map(({ background }) => background).join('\n')
  const ages = agesIn(`${memories}\n${links}`, names)
  return (
    describesMinor(
      [persona, user.replace(DEPENDANT, ''), ...linkedWith(roleName, relationships), ...ages].join('\n'),
    ) ||
    notesTellOfMinor(memories, names, { pronounsAreOurs: true }) ||
    notesTellOfMinor(links, names)
  )
}

/** Whether a minor takes part: the role, or the user. Then nothing sexual may happen, anywhere. */
export const involvesMinor = (...persons: Parameters<typeof describedPersons>): boolean =>
  isEitherMinor(describedPersons(...persons))
