import { inputSchema, type LocalTool, type ToolInput } from '#src/agent/tools/local-tool-rules'
import { findCharacterByName } from '#src/agent/tools/role-name-rules'
import type { ToolContext } from '#src/agent/types'
import { numberOf, textOf } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { RoleProfile } from '#src/runtime/types'
import type { AffectionHistoryEntry, CharacterAffectionEntry } from '../types'
import { affectionStep, isRepeatedRaiseReason, safeIntOr, shortReason, withChange } from './affection-rules'

const REPEATED = '这个加分理由最近已经记过；同一件事不能重复加好感度'

/** The tools with which a role rates the user and other roles. */
export const createScoreTools = (rt: Runtime): Record<'user' | 'peer', LocalTool> => {
  const others = (roleId: string) => rt.records.settings().profiles.filter(({ id }) => id !== roleId)

  const adjustUserAffection = async (input: ToolInput, { roleId }: ToolContext) => {
    const { id, character } = rt.roles.requireActingRole(roleId)
    const record = character.aiAffection
    const { score: before } = record
    if (!record.initialized || before === null) throw new Error('你还没有完成第一次自由评分，先等首次评分建立基础分')
    const reason = shortReason(input.reason)
    if (!reason) throw new Error('每次动分都必须留一小句原因')
    const wanted = numberOf(input.delta)
    if (!wanted) throw new Error('增减分必须是非零整数')
    const major = input.major === true
    const score = safeIntOr(before + (major ? Math.round(wanted) : affectionStep(wanted)), before)
    const delta = score - before
    if (!delta) throw new Error('这次调整的幅度算下来是 0，没有产生变化')
    if (delta > 0 && isRepeatedRaiseReason(record.history, reason)) throw new Error(REPEATED)

    const entry: AffectionHistoryEntry = {
      id: rt.newId(),
      score,
      delta,
      initial: false,
      major,
      reason,
      createdAt: rt.phone.clock.now(),
      source: 'ai-live',
    }
    await rt.affection.saveScores(id, 'ai', { aiAffection: withChange(record, entry) }, [{ kind: 'ai', score }])
    return { ok: true, score, delta, major, reason, message: '你的私人好感度已经更新；每日固定评分时间不受影响。' }
  }

  const findOther = (roleId: string, name: string): RoleProfile => {
    const other = findCharacterByName(rt.records.settings(), roleId, name)
    if (other) return other
    const names = others(roleId)
      .map(({ character }) => character.name.trim())
      .filter(Boolean)
    const known = names.length ? `现在可以评分的角色有：${names.join('、')}。` : '目前除了你还没有别的角色。'
    throw new Error(`没有找到叫「${name}」的其他角色。${known}对方改过称呼的话，用 TA 现在的名字重试一次。`)
  }

  /** The new score of a role that has one, or its first. */
  const peerScore = (entry: CharacterAffectionEntry | undefined, { score, delta }: ToolInput): number => {
    const wanted = numberOf(score, Number.NaN)
    const change = numberOf(delta, Number.NaN)
    if (!entry) {
      if (Number.isNaN(wanted)) throw new Error('第一次给这个角色评分时必须提供 score')
      return safeIntOr(wanted, 0)
    }
    if (change === 0) throw new Error('delta 不能是 0；没有变化就不需要调用')
    if (Number.isNaN(change) && Number.isNaN(wanted)) throw new Error('已有评分时请提供 delta 或新的 score')
    return safeIntOr(Number.isNaN(change) ? wanted : entry.score + change, entry.score)
  }

  const adjustCharacterAffection = async (input: ToolInput, { roleId }: ToolContext) => {
    const { id, character } = rt.roles.requireActingRole(roleId)
    const name = textOf(input.characterName).trim()
    if (!name) throw new Error('要给哪个角色评分？')
    const other = findOther(id, name)
    const reason = shortReason(input.reason)
    if (!reason) throw new Error('每次建立或改变评分都必须留一小句原因')
    const entry = character.characterAffection[other.id]
    const score = peerScore(entry, input)
    const delta = entry ? score - entry.score : 0
    if (entry && !delta) throw new Error('新分数没有变化，不需要记录')
    if (entry && delta > 0 && isRepeatedRaiseReason(entry.history, reason)) throw new Error(REPEATED)

    const initial = !entry
    const change = { id: rt.newId(), score, delta, initial, reason, createdAt: rt.phone.clock.now() }
    const changed = withChange(entry ?? { score, history: [] }, { ...change, source: 'ai' })
    const characterAffection = { ...character.characterAffection, [other.id]: changed }
    await rt.affection.saveScores(id, 'character', { characterAffection }, [
      { kind: 'character', targetProfileId: other.id, score },
    ])
    const characterName = rt.roles.profileName(other.id)
    return { ok: true, characterName, score, delta, initial, reason, message: '你的私人角色评分已经记录。' }
  }

  return {
    user: {
      name: 'adjust_user_affection',
      title: '随时调整我对用户的好感度',
      description:
        '刚才的交流真的改变了你对用户的感受时，立刻调整你的私人好感度，不用等每日评分。平常的变化是加减 5 或 10；只有你认为是重大的关系事件，才把 major 设为 true，并给出任意非零的变化。总分没有上下限，可以低于 0 或超过 100；真的失望、受伤就如实减，不必停在 0。每次变化都要一小句真实的第一人称原因；没有变化就不调用。用户看不到这个评分，所以照真实感受打，不用讨好谁。',
      inputSchema: inputSchema(
        {
          delta: { type: 'integer', description: '变化多少：平常是 -10、-5、5 或 10；重大事件可以是任意非零整数' },
          major: { type: 'boolean', description: '是不是重大的关系事件，默认 false' },
          reason: { type: 'string', description: '一小句第一人称的原因' },
        },
        ['delta', 'reason'],
      ),
      inTurn: 'always',
      run: adjustUserAffection,
    },
    peer: {
      name: 'adjust_character_affection',
      title: '记录或调整我对其他角色的评分',
      description:
        '记录或调整你对用户的另一个 AI 角色的私人评分。用对方现在的名字；改过名就用新名字，拿不准就问用户。刚有这个能力或认识新角色时，系统会请你自由地建立基础分；之后没有每日任务，只在某次互动真的改变了你的看法时才调整。分数不限于 0-100，可以是负数或超过 100，次数和幅度也不限。第一次用 score 给出任意整数；以后优先用 delta，也可以用 score 给出新的总分。每次都要一小句真实的原因。只有你自己看得见。',
      inputSchema: inputSchema(
        {
          characterName: { type: 'string', description: '对方的名字' },
          score: { type: 'integer', description: '新的总分；第一次评分时必填' },
          delta: { type: 'integer', description: '已有评分时的变化，可以代替 score' },
          reason: { type: 'string', description: '一小句第一人称的原因' },
        },
        ['characterName', 'reason'],
      ),
      offered: ({ roleId }) => others(roleId).length > 0,
      inTurn: 'always',
      run: adjustCharacterAffection,
    },
  }
}
