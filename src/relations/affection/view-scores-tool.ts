import { displayTime, findNamed, inputSchema, type LocalTool, type ToolInput } from '#src/agent/tools/local-tool-rules'
import type { ToolContext } from '#src/agent/types'
import { oneOf, textOf } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { RoleProfile } from '#src/runtime/types'
import { affectionScore } from './affection-rules'

const scopeOf = (input: ToolInput) => oneOf(input.scope, ['self', 'character', 'all']) ?? 'self'

/** The tool with which a role asks the user to see their scores. */
export const createViewScoresTool = (rt: Runtime): LocalTool => {
  const rolesInScope = (input: ToolInput, { roleId }: ToolContext): RoleProfile[] => {
    const scope = scopeOf(input)
    if (scope === 'all') return rt.records.settings().profiles
    if (scope === 'self') return [rt.roles.requireActingRole(roleId)]
    const name = textOf(input.characterName)
    if (!name.trim()) throw new Error('请指定想查看的角色名')
    const role = findNamed(rt.records.settings().profiles, ({ character }) => character.name, name)
    if (!role) throw new Error(`没有找到角色「${name}」`)
    return [role]
  }

  const viewUserAffection = async (input: ToolInput, context: ToolContext) => {
    const scope = scopeOf(input)
    const ratings = rolesInScope(input, context).map(({ id, character }) => ({
      profileId: id,
      characterName: rt.roles.profileName(id),
      score: character.userAffection.score,
      maxScore: 100,
      recentHistory: character.userAffection.history
        .slice(scope === 'all' ? -5 : -12)
        .reverse()
        .map(({ score, delta, reason, createdAt }) => ({
          time: displayTime(createdAt),
          score: affectionScore(score),
          delta,
          reason,
          createdAt,
        })),
      ...(!character.userAffection.history.length && { note: 'TA 还没有打过分，这只是起点，不是 TA 的评价' }),
    }))
    const [first] = ratings
    const { score, maxScore, recentHistory } = first ?? {}
    const range = { all: '全部角色', character: first?.characterName, self: '你自己' }[scope]
    return {
      ok: true,
      scope,
      ...(scope === 'self' && { score, maxScore, recentHistory }),
      ratings,
      message: `用户同意让你查看这一次（范围：${range}）。只能把这些数据用于理解关系，不能修改。`,
    }
  }

  const viewQuestion = (input: ToolInput, { roleId }: ToolContext) => {
    const name = rt.roles.findRole(roleId)?.character.name.trim() || 'TA'
    const item = {
      all: '全部角色',
      character: `「${textOf(input.characterName).trim() || '未指定角色'}」`,
      self: `「${name}」`,
    }[scopeOf(input)]
    return {
      text: `「${name}」申请查看：\n你对${item}的好感度与最近记录\n\n允许这一次查看吗？`,
      refusal: '用户拒绝了本次查看申请',
    }
  }

  return {
    name: 'view_user_affection',
    title: '申请查看用户的角色好感度',
    description:
      '申请查看用户给角色的好感度和最近的原因：scope 为 self 是用户对你的评分，character 是某一个角色，all 是全部角色。每次调用都会先把范围展示给用户，等 TA 同意。不要频繁申请；被拒绝之后不要纠缠、施压，也不要猜分数。',
    inputSchema: inputSchema({
      scope: { type: 'string', enum: ['self', 'character', 'all'], description: '查看的范围，默认 self' },
      characterName: { type: 'string', description: 'scope 为 character 时要查看的角色名' },
    }),
    ability:
      'TA 给每个角色都留着一个分数。你可以提起，也可以好奇，但看不到，也改不了；申请看（你自己的、某个角色的或全部的）时，尊重 TA 的决定，被拒绝就不施压，也不猜。',
    inTurn: 'always',
    question: viewQuestion,
    run: viewUserAffection,
  }
}
