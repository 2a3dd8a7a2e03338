import { displayTime, inputSchema, type LocalTool, NO_INPUT } from '#src/agent/tools/local-tool-rules'
import { hasIntimateWords } from '#src/role-phone/shop/product-rules'
import { listOf, shortText, textOf } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { BabyEvent } from '../types'
import { BABY_CARE_ACTIONS, babyEvent } from './event-rules'
import { babyAgeDays } from './growth-rules'
import { babyNoticeText } from './notice-rules'

const detailOf = (event: BabyEvent): string => {
  const { note, action, needs } = event.payload
  return textOf(note) || textOf(action) || listOf(needs).join('、') || (babyNoticeText(event) ?? '')
}

/** As the co-parent reads it. */
const ACTORS: Readonly<Record<BabyEvent['actorType'], string>> = { user: '用户', character: '你', system: '自动' }

const STATUS =
  '查看你们宝宝的成长阶段、当前需求（饱食/精力/安抚/清洁/陪玩）、心情健康和最近发生的事。只能查你自己共同养育的宝宝。'
const NO_BABY = '你现在不是任何宝宝的共同养育者，看不到宝宝数据'

/** How the role that raises the baby with the user sees it and cares for it. */
export const createBabyTools = (rt: Runtime): LocalTool[] => {
  const forCoParent: Pick<LocalTool, 'offered' | 'listedWhenDenied' | 'inTurn'> = {
    offered: ({ roleId }) => rt.nursery.isBabyCoParent(roleId),
    listedWhenDenied: true,
    // Families have names for theirs that no list knows. Not 'always': a model with little room would lose these first.
    inTurn: () => true,
  }
  return [
    {
      ...forCoParent,
      name: 'get_baby_status',
      title: '看看宝宝',
      description: STATUS,
      // Nothing else tells the role who 糯糯 is when the user asks after the child.
      textsFor: ({ roleId }) => ({
        description: `你们的宝宝叫「${rt.nursery.babyOf(roleId, NO_BABY).name}」。${STATUS}`,
      }),
      inputSchema: NO_INPUT,
      async run(_input, { roleId }) {
        const { id } = rt.nursery.babyOf(roleId, NO_BABY)
        const baby = await rt.nursery.visit(id)
        const { name, stage, needs, wellbeing, attachment } = baby
        return {
          ok: true,
          // No age: a toddler may have come a week ago.
          baby: { name, stage, daysInFamily: babyAgeDays(baby, rt.phone.clock.now()), needs, wellbeing, attachment },
          recentEvents: rt.nursery
            .eventsOf(id)
            .slice(-5)
            .reverse()
            .map((event) => ({
              id: event.id,
              type: event.type,
              occurredAt: event.occurredAt,
              time: displayTime(event.occurredAt),
              by: ACTORS[event.actorType],
              detail: detailOf(event),
            })),
          message: '宝宝当前状态已获取。只叙述这里的事实，不要编造没有的细节。',
        }
      },
    },
    {
      ...forCoParent,
      name: 'care_for_baby',
      title: '照顾宝宝',
      description:
        '照顾你们共同的宝宝：喂饭、哄睡、清洁、陪玩或抱抱（动作必填）。重复的请求会被幂等处理，不会重复结算。',
      inputSchema: inputSchema({ action: { type: 'string', enum: [...BABY_CARE_ACTIONS], description: '照顾动作' } }, [
        'action',
      ]),
      async run(input, { roleId }) {
        const { id: babyId } = rt.nursery.babyOf(roleId, '你不是宝宝的共同养育者，不能照顾 TA')
        const { baby, repeated } = await rt.nursery.careForBaby({
          babyId,
          action: textOf(input.action),
          actorType: 'character',
        })
        return {
          ok: true,
          repeated,
          baby: { name: baby.name, needs: baby.needs, wellbeing: baby.wellbeing },
          message: repeated ? '这个动作刚刚已经做过一次了，没有重复结算' : '照顾完成，需求已按规则结算',
        }
      },
    },
    {
      ...forCoParent,
      name: 'record_baby_moment',
      title: '记下宝宝时刻',
      description:
        '把一件真实发生过的宝宝事件（eventId 来自 get_baby_status 的 recentEvents）记进成长册，并写一句你的话；不能凭空制造没发生过的事。',
      inputSchema: inputSchema(
        {
          eventId: { type: 'string', description: '要收藏的宝宝事件 id' },
          note: { type: 'string', description: '你想记下的一句话，可选' },
        },
        ['eventId'],
      ),
      async run(input, { roleId }) {
        const baby = rt.nursery.babyOf(roleId, '你不是宝宝的共同养育者，不能记录宝宝的时刻')
        const wanted = textOf(input.eventId).trim()
        const event = rt.nursery.eventsOf(baby.id).find((one) => [one.id, one.idempotencyKey].includes(wanted))
        if (!event) throw new Error('找不到这条宝宝事件；只能记录真实发生过的事')
        const at = rt.phone.clock.now()
        const note = shortText(input.note, 300)
        // A child that goes to bed goes to sleep.
        if (hasIntimateWords(note.replace(/上床/g, ''))) throw new Error('这句话不适合写进宝宝的成长册，换一句吧')
        const { repeated } = await rt.nursery.record(
          baby,
          babyEvent(baby, {
            type: 'MEMORY_LEARNED',
            actorType: 'character',
            actorId: roleId,
            at,
            key: `moment:${event.id}:${at}`,
            payload: { refEventId: event.id, refType: event.type, note },
          }),
        )
        if (repeated) return { ok: true, repeated, message: '这条时刻刚刚已经记过了' }
        return { ok: true, message: '已记进成长册', moment: { eventId: event.id, note } }
      },
    },
    {
      ...forCoParent,
      name: 'read_baby_memories',
      title: '翻宝宝的成长记忆',
      description: '读取宝宝的性格特点、已确认里程碑和你们记下的成长时刻（不含完整事件流水）。',
      inputSchema: NO_INPUT,
      async run(_input, { roleId }) {
        const baby = rt.nursery.babyOf(roleId, '你不是宝宝的共同养育者，看不到宝宝的记忆')
        const { name, stage, origin, bornAt, temperamentTraits, preferences, catchphrases, milestoneFlags } = baby
        const moments = rt.nursery.eventsOf(baby.id).filter(({ type }) => type === 'MEMORY_LEARNED')
        return {
          ok: true,
          name,
          stage,
          origin,
          cameHome: displayTime(bornAt),
          temperamentTraits,
          preferences,
          catchphrases,
          milestoneFlags: Object.keys(milestoneFlags).filter((flag) => milestoneFlags[flag]),
          moments: moments
            .slice(-20)
            .reverse()
            .map(({ payload, occurredAt }) => ({
              note: textOf(payload.note),
              at: occurredAt,
              time: displayTime(occurredAt),
            })),
          message: '宝宝成长记忆已读取。只叙述这里的事实。',
        }
      },
    },
  ]
}
