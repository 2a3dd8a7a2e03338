import { monthDayOf } from '#src/runtime/basics/date-rules'
import { cutText } from '#src/runtime/basics/text-rules'
import type { MinorSign } from './types'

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

const quoted = (words: string): string => {
  const cut = cutText(words, QUOTED_LENGTH)
  return `「${cut === words ? words.replace(/[。.]$/, '') : `${cut}…`}」`
}

/** What every closed door says. It names the words, so that adults can mend them, and shows no child a way in. */
export const closedBecause = ({ place, words, ageOf, day }: MinorSign): string => {
  const where = place === 'chat' ? '在你的资料里' : '另起一行'
  const wayOut = ageOf
    ? `${where}写上${ageOf === 'role' ? ' TA ' : '你'}的年龄（18 岁以上）就会打开。`
    : '如果说的是别人，请写清楚是谁。'
  const told = day ? `你 ${monthDayOf(new Date(`${day}T00:00`))}${PLACES[place]}` : PLACES[place]
  const source = words ? `${quoted(words)}（${told}）` : told
  return `${source}读起来像未成年，所以这里关着。${wayOut}`
}
