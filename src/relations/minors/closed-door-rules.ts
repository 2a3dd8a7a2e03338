import { monthDayOf } from '#src/runtime/basics/date-rules'
import { cutText } from '#src/runtime/basics/text-rules'
import type { MinorSign } from '../types'

const PLACES: Record<MinorSign['place'], string> = {
  persona: 'TA 的人设',
  remark: '给 TA 的备注',
  life: 'TA 的生活档案',
  user: '你的资料',
  relationships: '关系网',
  memory: 'TA 的记忆',
  sharedMemory: '共同记忆库',
  chat: '在聊天里说的',
}

const QUOTED_LENGTH = 40

export const quoted = (words: string): string => {
  const cut = cutText(words, QUOTED_LENGTH)
  return `「${cut === words ? words.replace(/[。.]$/, '') : `${cut}…`}」`
}

/** At its end a persona may speak of somebody else: an age at the beginning is sure to be read as the role's. */
const WAYS_OUT: Record<NonNullable<MinorSign['ageOf']>, string> = {
  role: '在人设开头单独一行写上 TA 的年龄（18 岁以上）就会打开。',
  cast: '在人设开头给每个角色写一行名字和年龄（18 岁以上）就会打开。',
  user: '在你的资料里单独一行写上年龄（18 岁以上）就会打开。',
}

/** What every closed door says. It names the words, so that adults can mend them, and shows no child a way in. */
export const closedBecause = ({ place, words, ageOf, lacksAge, day, isOwn, isNoted }: MinorSign): string => {
  if (isOwn) return `你说过${quoted(words)}，所以这里关着。不对的话，在共同记忆库里删掉这一句。`
  const saidOn = day ? `你 ${monthDayOf(new Date(`${day}T00:00`))}` : ''
  const told = day && isNoted ? '角色记着的' : saidOn + PLACES[place]
  const source = words ? `${quoted(words)}（${told}）读起来像未成年` : `${told}里看不出已经成年`
  const ownAge = lacksAge ? `，也${place === 'user' ? '单独一行写上你' : '写上 TA '}自己的年龄` : ''
  const mend = ageOf ? WAYS_OUT[ageOf] : `如果说的是别人，请写清楚是谁${ownAge}。`
  // The answer does not open a role that has noted an age.
  const wayOut = place === 'chat' ? `在聊天里回答一下${isNoted ? '' : '就会打开'}。` : mend
  return `${source}，所以这里关着。${wayOut}`
}
