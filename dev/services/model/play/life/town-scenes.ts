import type { Question } from '../../answer'

interface Line {
  speaker: string
  name: string
  content: string
}

/** What still lies before a role today, and what it is doing now. */
interface Plan {
  title: string
  startAt: number
}

const AT_PLACES: [RegExp, string[]][] = [
  [/咖啡|奶茶|甜品|早餐/, ['你先坐，我去点。三分糖，对吧？', '靠窗那张桌子空着，我占了。']],
  [/面馆|火锅|烧烤|食堂|居酒屋|酒吧/, ['好香。我本来只想路过的。', '老板说今天多送一份小菜，我们运气不错。']],
  [/海|灯塔|公园|樱|湖|露营/, ['风有点大，外套给你。', '我刚才数了三艘船，你来晚了。']],
  [/书店|花店|影院|猫/, ['嘘，小声点，店里那只猫刚睡着。', '我挑了半天，你帮我看看哪个好。']],
  [/家/, ['进来吧，灯给你留着。', '鞋随便放，水刚烧开。']],
]
const ANYWHERE = ['真巧，你也在这儿。', '今天这里人不多，正好说说话。']

const ANSWERS: [RegExp, string[]][] = [
  [/[?？]|吗/, ['你猜猜看，猜对了我请客。', '这个嘛……等会儿边走边告诉你。']],
  [/累|困|加班|难过|烦/, ['先坐下，别的都等一等。', '那今天就什么都不做，我陪着。']],
  [/吃|喝|饿|糖|点/, ['我那份分你一半。', '听你的，反正你每次都点对。']],
  [/你好|你们好|嗨|早|巧/, ['来得正好，刚说到你。', '坐这边，这边暖和。']],
]
const ELSE = ['这话我要记下来。', '被你这么一说，我也想试试了。', '嗯，我也这么觉得。']

const linesFor = (table: [RegExp, string[]][], text: string, others: string[]) =>
  table.find(([topic]) => topic.test(text))?.[1] ?? others

/** Speaks where roles meet in the town, keeps quiet now and then, and decides whether to come by. */
export const playTownScene = (
  { system, message }: Question,
  { opening, closing }: { opening: string[]; closing: string[] },
): string | undefined => {
  if (system.startsWith('【小城打卡回应】')) {
    const place = message.match(/收到.+?在(.+?)的(?:公开打卡|已授权)/)?.[1] ?? '那里'
    const plans: Plan[] = JSON.parse(message.match(/你的安排：(\[.*?\])。/)?.[1] ?? '[]')
    const isBusy = plans.some(({ title, startAt }) => startAt < Date.now() && /上班|工作|睡/.test(title))
    return JSON.stringify(
      isBusy
        ? { come: false, reason: '手上的事还没完，下次一定。' }
        : { come: true, reason: `正好想去${place}，顺路看看你。` },
    )
  }
  if (!system.startsWith('【小城现场对话】')) return undefined
  const heard: Line[] = JSON.parse(message.match(/^你实际听到的现场发言：(.*)$/m)?.[1] ?? '[]')
  const last = heard[heard.length - 1]
  const atPlace = linesFor(AT_PLACES, message.match(/你此刻在(.+?)。/)?.[1] ?? '', ANYWHERE)
  if (!last) return atPlace[0]
  const mine = system.match(/你的名字是「([^」]+)」/)?.[1]
  // Nobody answers themselves, and a talk among roles has its pauses.
  if (last.name === mine || (last.speaker !== 'user' && heard.length % 4 === 3)) return 'PASS'
  const saidAt = (line: string) => heard.map(({ content }) => content.includes(line)).lastIndexOf(true)
  const isNew = (line: string) => saidAt(line) < 0
  const lines = [...linesFor(ANSWERS, last.content, []), ...atPlace, ...ELSE]
  // The user always gets an answer, if need be one that was given long ago.
  const line = lines.sort((a, b) => saidAt(a) - saidAt(b))[0]!
  if (!isNew(line) && last.speaker !== 'user') return 'PASS'
  return last.speaker === 'user' ? `${opening.find(isNew) ?? ''}${line}` : `${line}${closing[heard.length] ?? ''}`
}
