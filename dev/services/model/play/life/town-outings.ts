/*
 * Plays a role that is asked to go out in the town, one step per call. No state is kept here: the
 * tool results in the question show how far the exchange has come. A waiting invitation is
 * answered first, then a wish to be tracked, then the first entry of WISHES that fits. Such a wish
 * takes three rounds: read the map, call the wish's tool with a place from it, and say the closing
 * words.
 */
import type { Answer, Question } from '../../answer'

interface CityMap {
  places: { id: string; name: string; locked: boolean }[]
  /**
   * The positions themselves are not used, but their key in the raw result is what marks it as a
   * map.
   */
  positions: Record<string, { placeId: string }>
  life: { id: string; title: string; editable: boolean }[]
}

interface TownWish {
  message: RegExp
  tool: string
  /** Nothing when the map does not allow it. */
  args(place: { id: string; name: string }, map: CityMap, message: string): object | undefined
  /**
   * Said once the wish's own tool has returned something without an error.
   */
  done: string
}

const call = (name: string, args: object): Answer => ({ toolCalls: [{ name, arguments: args }] })

const WISHES: TownWish[] = [
  {
    message: /约我|带我去|一起去哪|陪我去/,
    tool: 'invite_to_city',
    args: ({ id, name }) => ({ placeId: id, note: `${name}的灯刚亮，我想和你坐一会儿。` }),
    done: '卡片发给你了。你点头，我就出门。',
  },
  {
    message: /推荐.*(?:地方|哪)|哪里好|什么地方/,
    tool: 'share_city_place',
    args: ({ id, name }) => ({ placeId: id, note: `${name}，我常去。靠窗那个位置人少。` }),
    done: '就是这里，哪天路过进去看看。',
  },
  {
    message: /你到了|我到了.*你|到了没/,
    tool: 'city_arrive',
    args: ({ id }) => ({ placeId: id, note: '推门进来，找了个位置坐下' }),
    done: '我到了，你慢慢来。',
  },
  {
    message: /留下.*回忆|记.*地图|地点回忆/,
    tool: 'remember_city_place',
    args: ({ id }, _map, message) => ({ placeId: id, title: '那天我们都在', content: message, shared: true }),
    done: '写好了，等你在地图上点头。',
  },
  {
    message: /安排|打算|明天.*(?:做什么|干嘛|去哪)/,
    tool: 'plan_city_life',
    // A plan needs an entry of the role's life that may be changed, and takes the first. Without
    // one, undefined leads to the answer that there is no time.
    args({ id, name }, { life }) {
      const entryId = life.find(({ editable }) => editable)?.id
      if (!entryId) return undefined
      return { entryId, placeId: id, title: `去${name}走走`, description: '听你提起，忽然很想去。' }
    },
    done: '空出来的时间，留给那里了。',
  },
]

/** The user's invitation that waits for this role, as its prompt tells it. */
const openInvitation = (system: string) => system.match(/用户邀你去([^·]+)(?: · [^·]+)?·待回应\(id:([^)]+)\)/)

const answerInvitation = ({ system, toolResults, tools }: Question, message: string): Answer | undefined => {
  // Checked first, because a result with an invitation means that the reply was already sent and
  // only the words are left.
  if (toolResults.some((result) => result.includes('"invitation"'))) {
    return { text: toolResults.join().includes('"accepted"') ? '好，我收拾一下就出门。' : '今天不行，下次换我约你。' }
  }
  const [, , invitationId] = openInvitation(system) ?? []
  // Any earlier tool result stops this, so that an invitation is not answered in the middle of
  // another errand.
  if (!invitationId || toolResults.length || !tools.some(({ name }) => name === 'respond_city_invite')) return
  if (!/去|来|邀/.test(message)) return
  // The role accepts unless the message says 忙 or 不勉强.
  return call('respond_city_invite', { invitationId, accept: !/忙|不勉强/.test(message) })
}

/** Asked to go somewhere, the role looks at the map first, and then does it with a place that was named, or one it likes. */
export const playTownOutings = (question: Question, message: string): Answer | undefined => {
  const { toolResults, tools } = question
  const answered = answerInvitation(question, message)
  if (answered) return answered
  const offers = (wanted: string) => tools.some(({ name }) => name === wanted)
  if (offers('request_city_tracking') && /想知道我.*在哪|看我的足迹/.test(message)) {
    return toolResults.length
      ? { text: '问过你了。你不点头，我就不看。' }
      : call('request_city_tracking', { note: '不是想管着你。只是想在你晚归的时候，先把灯打开。' })
  }
  // Pattern and tool are tested together, so a wish whose tool is not on offer leaves the message
  // to a later row.
  const wish = WISHES.find((one) => one.message.test(message) && offers(one.tool))
  if (!wish || !offers('read_city_map')) return
  const last = toolResults.at(-1)
  if (last === undefined) return call('read_city_map', {})
  // After a failed call the role leaves the question unanswered here instead of claiming success.
  if (last.includes('"error"')) return
  // A result that is no map must come from the wish's own tool, so the errand is done. This has to
  // come before the parse below, which expects a map.
  if (!last.includes('"positions"')) return { text: wish.done }
  const map: CityMap = JSON.parse(last)
  const open = map.places.filter(({ locked }) => !locked)
  // A locked place counts as not named, and the café takes its turn. If that is locked or absent
  // too, place is undefined and the role declines.
  const place = open.find(({ name }) => message.includes(name)) ?? open.find(({ id }) => id === 'cafe')
  const args = place && wish.args(place, map, message)
  return args ? call(wish.tool, args) : { text: '我看了看，这阵子腾不出空来。' }
}
