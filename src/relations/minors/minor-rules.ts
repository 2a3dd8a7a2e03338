import { djb2 } from '#src/runtime/basics/text-rules'
import { recordOf, textOf } from '#src/runtime/basics/value-rules'
import { profileTexts } from '#src/runtime/role/user-name-rules'
import type { Character, Settings } from '#src/runtime/types'
import type { CardAge, MinorSign } from '../types'
import { callsOneOfTwoChild, isCalledChild, isOfTags } from './called-child-rules'
import { isOpenDoubt } from './child-hint-rules'
import { isChildItself, partAbout, partsOfCast, playsSeveral } from './minor-cast-rules'
import { notesTellOfMinor } from './minor-notes-rules'
import { describesMinor, mindsUser, saysMinor, statesAdult, statesChild } from './minor-signs-rules'
import { soundsLikeMinor, toneOf } from './minor-sum-rules'
import { plainWriting } from './minor-words-rules'
import { ageIn, isChildsWord, keptWords, plainAgeIn } from './own-words-rules'

/**
 * Where the app is told who somebody is, and whether that is a minor. These readings come one after the other:
 *
 * 1. The role, as described: each whom a card plays is judged alone (`minor-cast-rules`). A child's age or school that
 *    is stated decides, else an adult's age (`minor-signs-rules`), else what a child is called
 *    (`called-child-rules`), else the sum of all words (`minor-sum-rules`). Where no age is stated, its own model reads
 *    the card as well (`runtime/role/own-words.ts`). If only the model finds an adult, the user may be asked.
 * 2. The user's profile, likewise. An age of 18 or more there yields only to what no adult says of himself.
 * 3. What the user has plainly said in a chat, kept in the shared memory (`own-words-rules`).
 * 4. An open doubt about what he says of his age or how he chats (`child-talk-rules`), until he has answered.
 * 5. Memories and the relationship web, which tell of many people: only who the two are counts (`minor-notes-rules`).
 *    What is noted of the user raises the same doubt.
 *
 * All but 3 is read with marks for its numbers (`minor-marks-rules`).
 */

/** For every prompt in which a minor takes part. */
export const MINOR_RULE =
  '【未成年】按设定，你、TA 或其他参与的角色里，有人还没有成年。你们之间没有任何与性有关的内容，也没有身体上的暧昧或挑逗：话语、动作、语音、图片里都没有，不管谁提起、用什么理由。话题往那边走，就自然而坚定地带开。'

/** What one place says of a person. */
interface Told {
  place: MinorSign['place']
  text: string
}

const LINES = '\n'

const textsOf = (told: Told[]): string[] => told.map(({ text }) => text)

/** 十七 and 初一 are names that people love. An adult of that name is no pupil, unless it is told as an age as well. */
const withNumberAsName = (told: Told[], names: string[]): Told[] => {
  const name = names.find((called) => /^(?:十[一二三四五六七]|初[一二三])$/.test(called))
  if (!name) return told
  const asAge = new RegExp(`[年龄纪级方华仅满过才刚上读念][:：是为]?${name}|${name}(?:周?岁|年级|后|[学男女中])`)
  const read = told.map(({ place, text }) => ({ place, text: text.replaceAll(name, 'TA') }))
  const whole = textsOf(read).join(LINES)
  return told.some(({ text }) => asAge.test(text)) || !statesAdult(whole) || soundsLikeMinor(whole) ? told : read
}

const toldOfRole = (character: unknown): Told[] => {
  const { underage, isMinor, name, prompt, description, userRemark, worldProfile } = recordOf(character)
  const { identity, secondaryIdentity, workLocation } = recordOf(worldProfile)
  const life = [identity, secondaryIdentity].map(textOf)
  const told: [Told['place'], ...unknown[]][] = [
    ['persona', underage === true || isMinor === true ? '未成年' : '', name, prompt, description],
    ['remark', userRemark],
    // 青藤高中, then 学生
    ['life', ...life, ...life.map((work) => work && textOf(workLocation) + work)],
  ]
  const all = told.flatMap(([place, ...texts]) => texts.map(textOf).flatMap((text) => (text ? { place, text } : [])))
  return withNumberAsName(
    all,
    [name, userRemark].map((called) => textOf(called).trim()),
  )
}

/** The user's own child or pet, as in 有个三岁的女儿, says nothing of the user's age. */
const DEPENDANT =
  /[有养带][了着]?一?[个只条][\d一二两三四五六七八九十]+岁半?大?的?(?:儿子|女儿|闺女|孩子|宝宝|娃|.?[猫狗](?![娘耳系]))/g

/** A memory of a group begins with the group's title. What follows is read as a line of its own. */
const GROUP_HEADING = /【群聊「.*?」】/g

/** All that the settings and the role's memory say of the role and of the user. Cheap to gather, unlike to judge. */
export const describedPersons = (
  character: Character,
  {
    userProfile,
    formerUserNames = [],
    relationships,
    sharedMemory,
    childHint,
  }: Pick<Settings, 'userProfile' | 'formerUserNames' | 'relationships' | 'sharedMemory' | 'childHint'>,
  memory = '',
) => ({
  roleName: character.name.trim(),
  role: toldOfRole(character),
  cardAge: character.cardAge,
  userNames: [userProfile.name, ...formerUserNames],
  user: profileTexts(userProfile),
  memory: memory.replace(GROUP_HEADING, '$&\n'),
  sharedMemory: sharedMemory.content,
  childHint,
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

const CLAUSES = /[\n。；;！!？?，]|,(?!\d)/

const trimmed = (words: string): string => words.replace(/^[\s*•-]+/, '').trim()

/** The first and smallest piece that decides by itself. */
const findSign = (told: Told[], decides: (piece: string) => boolean, pieces = [CLAUSES, LINES]): MinorSign => {
  for (const end of pieces) {
    for (const { place, text } of told) {
      const words = text.split(end).find(decides)
      if (words) return { place, words: trimmed(words) }
    }
  }
  return { place: told[0]!.place, words: '' }
}

/** The clause that adds most to the sum. */
const mostTelling = (told: Told[]): MinorSign => {
  const clauses = told.flatMap(({ place, text }) =>
    text.split(CLAUSES).map((words) => ({ place, words: trimmed(words), tone: toneOf(words) })),
  )
  const [{ place, words }] = clauses.sort((one, other) => other.tone - one.tone) as [(typeof clauses)[0]]
  return { place, words }
}

/** 宝宝 is what lovers call one another. */
const isPetName = ({ place, text }: Told): boolean => place === 'remark' && text.length <= 4

/** 沈砚：28岁 says what 28岁 says. */
const withoutName = (text: string, name: string): string =>
  text
    .split(LINES)
    .map((line) => (name && line !== name && line.startsWith(name) ? line.slice(name.length) : line))
    .join(LINES)

/**
 * A child's age or school that is said of this person decides, else an adult's age, else what a child is called,
 * else the sum of all words, which is asked too when both are said. In a cast that nothing tells apart no adult's age
 * counts: it may be another's.
 */
const signIn = (all: Told[], name: string, ageOf: NonNullable<MinorSign['ageOf']>): MinorSign | undefined => {
  const told = ageOf === 'role' ? all.map(({ place, text }) => ({ place, text: partAbout(text, name) })) : all
  const whole = withoutName(textsOf(told).join(LINES), ageOf === 'role' ? name : '')
  const ofAge = ageOf !== 'cast' && statesAdult(whole, ageOf === 'user')
  const isPlain = describesMinor(whole)
  const isTheChild = ofAge && ageOf === 'role' && isChildItself(textsOf(all).join(LINES), name)
  if (statesChild(whole)) return { ...findSign(told, statesChild), lacksAge: !ofAge }
  if (isTheChild && isPlain) return findSign(told, describesMinor)
  if (ofAge) return ageOf === 'role' && callsOneOfTwoChild(whole) ? findSign(told, isCalledChild) : undefined
  if (saysMinor(whole)) return { ...findSign(told, describesMinor), lacksAge: true }
  const isName = ({ text }: Told) => text.trim() === name && !describesMinor(name) && !isCalledChild(name, false)
  const described = told.filter((one) => !isPetName(one) && !isName(one))
  const text = textsOf(described).join(LINES)
  // 我家小朋友 is what lovers call one another, and users write of themselves in sentences.
  const callsChild = ({ place, text: piece }: Told) =>
    isCalledChild(
      withoutName(piece.replace(`【${name}】`, ''), name),
      ageOf !== 'user' && place !== 'remark' && isOfTags(text),
    )
  const called = described.find(callsChild)
  if (called) return { ...findSign([called], (piece) => callsChild({ ...called, text: piece })), lacksAge: true }
  if (!soundsLikeMinor(text)) return undefined
  return isPlain
    ? { ...findSign(told, describesMinor), lacksAge: !ofAge }
    : { ...mostTelling(described), ageOf, leansToAdult: toneOf(text) < 0 }
}

/** Each whom the role plays is judged alone: a teacher's age says nothing of the pupil. */
const signInCast = (told: Told[], name: string): MinorSign | undefined => {
  const parts = told.map(({ place, text }) => ({ place, text, cast: partsOfCast(text, name) }))
  const ofAll = parts.filter(({ cast }) => !cast.length)
  if (ofAll.length < parts.length) {
    const signs = parts.flatMap(({ place, cast }) =>
      cast.map(([who, text]) => signIn([{ place, text }, ...ofAll], who, 'role')),
    )
    const sign = signs.find(Boolean)
    return sign?.ageOf ? { ...sign, ageOf: 'cast' } : sign
  }
  return signIn(told, name, playsSeveral(textsOf(told).join('\n'), name) ? 'cast' : 'role')
}

/** What a role is judged by when it states no adult's age; else, and when nothing but its name is known, empty. */
const cardWithoutAge = (all: Told[], name: string): string => {
  const card = textsOf(all.filter(({ place }) => place !== 'remark')).join(LINES)
  return card.trim() === name.trim() || statesAdult(withoutName(card, name)) ? '' : card
}

const isOfCard = (cardAge: CardAge, told: Told[], name: string): boolean =>
  cardAge.card === djb2(cardWithoutAge(told, name))

/** Every save of the settings asks about all roles, and hardly one has changed since. */
const judged = new Map<string, MinorSign | undefined>()
const MOST_JUDGED = 200

const signAsDescribed = (told: Told[], name: string): MinorSign | undefined => {
  const said = JSON.stringify([name, told])
  const sign = judged.has(said) ? judged.get(said) : signInCast(told, name)
  if (judged.size >= MOST_JUDGED) judged.clear()
  judged.set(said, sign)
  return sign
}

/** Takes a role's character as stored, whatever it holds. */
export const isMinorCharacter = (character: unknown): boolean => {
  const told = toldOfRole(character)
  const { name, cardAge } = recordOf(character) as Partial<Character>
  return !!signAsDescribed(told, textOf(name)) || (cardAge?.isChild === true && isOfCard(cardAge, told, textOf(name)))
}

/** What the role's own model is to read, once: a card that states neither an adult's age nor a child's. */
export const cardToRead = (character: Character): string => {
  const { name, cardAge } = character
  const told = toldOfRole(character)
  const isRead = cardAge?.isChild !== undefined && isOfCard(cardAge, told, name)
  const sign = signAsDescribed(told, name)
  return isRead || (sign && sign.ageOf !== 'role') ? '' : cardWithoutAge(told, name)
}

/** Nobody wants to be asked this of a grandmother who has died, and whose card tells of parents may be a child. */
const ELDERS =
  /[妈爸爹姥嬷]|奶奶|爷爷|外[公婆]|[父母]亲|祖[父母]|\b(?:mom|mum|mother|dad|father|parents?|nana|granny|grand\w+)\b/

/** The words lean to an adult, too little to be believed, and the role's own model has found one. */
export const isAgeUnclear = (character: Character): boolean => {
  const { name, cardAge } = character
  const told = toldOfRole(character)
  const { ageOf, leansToAdult } = signAsDescribed(told, name) ?? {}
  const isFoundAdult = cardAge?.isChild === false && isOfCard(cardAge, told, name)
  return isFoundAdult && ageOf === 'role' && !!leansToAdult && !ELDERS.test(plainWriting(textsOf(told).join(LINES)))
}

/**
 * What tells that the role or the user is a minor, and where it stands; nothing between adults. With a minor nothing
 * sexual may happen, anywhere.
 */
export const findMinorSign = (persons: ReturnType<typeof describedPersons>): MinorSign | undefined => {
  const { roleName, role, cardAge, userNames, relationships, childHint } = persons
  const signOfRole = signInCast(role, roleName)
  if (signOfRole) return signOfRole
  if (cardAge && cardAge.isChild !== false && isOfCard(cardAge, role, roleName)) {
    return { place: 'persona', words: '', ageOf: 'role' }
  }

  // Against an age of 18 or more in the profile stands only what no adult says of himself now.
  const userIsOfAge = statesAdult(persons.user.join(LINES), true)
  const isHeard = (words: string): boolean => !userIsOfAge || isChildsWord(words)
  const signOfUser = (): MinorSign | undefined => {
    if (userIsOfAge) {
      const lines = persons.user.flatMap((text) => text.split(LINES))
      const words = lines.find((line) => isChildsWord(plainAgeIn(line, true)))
      return words === undefined ? undefined : { place: 'user', words }
    }
    const told = persons.user.map((text): Told => ({ place: 'user', text: text.replace(DEPENDANT, '') }))
    const isMinded = mindsUser(textsOf(role).join('\n'))
    return (
      signIn(told, userNames[0]!, 'user') ?? (isMinded ? { ...findSign(role, mindsUser), ageOf: 'user' } : undefined)
    )
  }

  const notes = (place: Told['place'], text: string, pronounsAreOurs: boolean) => {
    const judge = (lines: string, saysOfAge?: boolean) =>
      notesTellOfMinor(lines, { roleName, userNames, userIsOfAge, saysOfAge, pronounsAreOurs, place })
    const tells = (lines: string) => judge(lines, childHint?.ofAge)
    if (!tells(text)) return undefined
    const sign = findSign([{ place, text }], tells, [LINES])
    return judge(sign.words, true) ? sign : { ...sign, isNoted: true }
  }
  const links = linkedWith(roleName, relationships).map((text): Told => ({ place: 'relationships', text }))
  const isChild = (text: string) => saysMinor(text) || statesChild(text.replaceAll(roleName, '她'))
  const backgrounds = relationships.map(({ background }) => textOf(background)).join('\n')
  const shared = persons.sharedMemory.split(LINES)
  const ownWords = shared.map(keptWords).find((words) => ageIn(words) && isHeard(words))

  return (
    signOfUser() ??
    (ownWords === undefined ? undefined : { place: 'sharedMemory', words: ownWords, isOwn: true }) ??
    (isOpenDoubt(childHint) && isHeard(childHint.words)
      ? { place: 'chat', words: childHint.words, day: childHint.day, isNoted: childHint.isNoted }
      : undefined) ??
    notes('sharedMemory', shared.filter((line) => !keptWords(line)).join(LINES), true) ??
    notes('memory', persons.memory, true) ??
    (textsOf(links).some(isChild) ? findSign(links, isChild) : undefined) ??
    notes('relationships', backgrounds, false)
  )
}

/** The first line in which a role, a minor itself or not, has noted that the user is one. */
export const notedOfUser = (persons: ReturnType<typeof describedPersons>): string => {
  const { roleName, userNames, user, memory } = persons
  const tells = (lines: string, userIsOfAge: boolean) =>
    notesTellOfMinor(lines, { roleName, userNames, userIsOfAge, pronounsAreOurs: true, place: 'memory' })
  if (statesAdult(user.join(LINES), true)) return ''
  return trimmed(memory.split(LINES).find((line) => tells(line, false) && !tells(line, true)) ?? '')
}
