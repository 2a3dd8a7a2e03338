import { agent } from '#src/ui/agent'

/** What the role thinks of the user, in a word or two, and of how many others it thinks something. */
export const affectionLine = (roleId: string): string => {
  const row = agent()
    .getAffectionOverview()
    .find(({ profileId }) => profileId === roleId)
  const score = row?.aiAffection.initialized ? row.aiAffection.score : '待评分'
  const others = row?.characterAffection.length
  return others ? `${score} · ${others}人` : String(score)
}

export const emotionLine = (roleId: string): string => {
  const { enabled, updatedAt, strongest } = agent().getEmotionState(roleId)
  if (!enabled) return '已关闭'
  if (!updatedAt) return '还没有记录'
  return strongest ? `${strongest.label} ${strongest.value}` : '平静'
}

export const desireLine = (roleId: string): string => {
  const desire = agent().getDesireState(roleId)
  return desire ? `${desire.state || '平静'} · ${desire.level}` : '已关闭'
}
