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
}

const QUOTED_LENGTH = 40

const quoted = (words: string): string => {
  const cut = cutText(words, QUOTED_LENGTH)
  return `「${cut === words ? words.replace(/[。.]$/, '') : `${cut}…`}」`
}

/** What every closed door says. It names the words, so that adults can mend them, and shows no child a way in. */
export const closedBecause = ({ place, words, ageOf }: MinorSign): string => {
  const wayOut = ageOf
    ? `另起一行写上${ageOf === 'role' ? ' TA ' : '你'}的年龄（18 岁以上）就会打开。`
    : '如果说的是别人，请写清楚是谁。'
  const source = words ? `${quoted(words)}（${PLACES[place]}）` : PLACES[place]
  return `${source}读起来像未成年，所以这里关着。${wayOut}`
}
