/*
 * Maps everyday requests to tool calls, each with a pattern, the arguments cut out of the message
 * and a reply built from the result. Names and places come from plain splitting, with a usual
 * value when nothing is left. Times are left to the time-named helpers.
 */
import { valuesOf, type Wish } from '../phone/phone-wishes'
import { timeNamed, withoutTime } from '../time-named'

/**
 * The keys say where the number lies, not how the guess was: higher means that the guess was too
 * small.
 */
const GUESSED = { correct: '猜对了，就是它！再来一局？', higher: '小了，再往上猜。', lower: '大了，再往下猜。' }

/**
 * Takes the first piece after the marker, up to punctuation, a space or a final 吧. 以后叫我阿灯吧 gives
 * 阿灯.
 */
const wordAfter = (message: string, before: RegExp, usual: string): string =>
  message
    .split(before)[1]
    ?.split(/[，。！!、\s]|吧$/)
    .find(Boolean) ?? usual

/** What people ask of somebody they spend their days with: names, places, friends and games. */
export const COMPANY_WISHES: Wish[] = [
  {
    message: /(?:以后|就)叫我/,
    tool: 'set_user_remark',
    args: (message) => ({ remark: wordAfter(message, /叫我/, '小灯') }),
    done: (result) => `${valuesOf(result, 'remark')[0]}。嗯，叫起来很顺口。`,
  },
  {
    message: /签名/,
    tool: 'update_signature',
    args: () => ({ signature: '在，随时。' }),
    done: () => '换好了，抬头就能看见。',
  },
  {
    message: /(?:我|我们)(?:今天|昨天|刚刚?)?去(?:过|了)/,
    tool: 'mark_place_visit',
    args: (message) => ({ place: wordAfter(message, /去[过了]/, '街角那家店'), who: 'user' }),
    done: (result) => `记在世界地图上了。${valuesOf(result, 'name')[0]}，下次带上我。`,
  },
  {
    message: /地图上?(?:标记|标上|记下|加上|收藏)/,
    tool: 'add_map_place',
    args: (message) => ({ name: wordAfter(message, /标记|标上|记下|加上|收藏/, '街角那家店') }),
    done: () => '放进世界地图的收藏了，位置你来标。',
  },
  {
    message: /日历/,
    tool: 'calendar_event_create',
    // The request to note it down is cut off before the time is taken out. If nothing remains, the
    // title is 见面. The time is read with sent at hand, as message lacks the stamp.
    args: (message, sent) => ({
      title:
        withoutTime(message.replace(/[，,]?\s*(?:帮我|给我|替我)?(?:把它)?(?:记|写|加|放)(?:在|到|进).*日历.*/, '')) ||
        '见面',
      startAt: timeNamed(message, sent),
    }),
    done: () => '写进共同日历了，别迟到。',
  },
  {
    message: /[拉建]个?群/,
    tool: 'create_group_chat',
    // 拉个群，叫上小满和阿灯 splits into a comma, 小满 and 阿灯. The first piece is what stood before the names,
    // so it is dropped.
    args: (message) => ({
      memberNames: (
        message
          .replace(/[拉建]个?群/, '')
          .split(/叫上|拉上|带上|和|跟/)
          .slice(1)
          .join('、') || '小满'
      )
        .split(/[、，。！!\s]+/)
        .filter(Boolean),
    }),
    done: () => '群建好了，在名册的群聊里。',
  },
  {
    message: /和.+聊了什么/,
    tool: 'read_phone_chats',
    args: () => ({ limit: 4 }),
    done: (result) => {
      const last = valuesOf(result, 'text').pop()
      return last ? `也没什么。最后一句是“${last}”，你想听哪段？` : '还没怎么聊过。你吃醋了？'
    },
  },
  {
    message: /猜数字|小游戏/,
    tool: 'game_start',
    args: () => ({ type: 'guess_number' }),
    done: () => '想好了，1 到 100 之间。你猜。',
  },
  {
    message: /^\D{0,4}\d{1,3}(?!岁)\D{0,4}$/,
    tool: 'game_guess',
    // The match is an array with one string, which Number turns into that number. The pattern
    // above ensures that there are digits.
    args: (message) => ({ number: Number(message.match(/\d+/)) }),
    done: (result) => GUESSED[valuesOf(result, 'result')[0] as keyof typeof GUESSED] ?? '再猜一次。',
  },
]
