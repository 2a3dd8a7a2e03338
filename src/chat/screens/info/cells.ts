import type { Settings } from '#src/runtime/types'
import { agent } from '#src/ui/agent'
import type { IconName } from '#src/ui/icons/names'
import { pages } from '#src/ui/pages'
import { isAndroid } from '#src/ui/web-view/platform'
import { affectionLine, desireLine, emotionLine } from './feeling-lines'

/** Says something about the active role, and leads to where there is more of it. */
export type ChatInfoCell = [id: string, label: string, value: string, open: () => unknown]

/** What belongs to the chat. Features join with a line. */
export const chatCells = ({ character, activeProfileId }: Settings): [IconName, ...ChatInfoCell][] => [
  ['pen', 'chat-more-remark', '备注', character.userRemark || '未设置', pages.openRemarks],
  ['moments', 'chat-more-moments', '朋友圈', '', () => pages.openMomentsPage(activeProfileId)],
  ['search', 'chat-more-history', '聊天记录', '', pages.openMessageSearch],
]

/** What the role feels today. */
export const feelingCells = ({ activeProfileId: roleId }: Settings): ChatInfoCell[] => {
  const blocked = agent().getBlockedCharacters(roleId).length
  const desire: ChatInfoCell[] = isAndroid()
    ? [['chat-more-desire', 'TA 的欲望', desireLine(roleId), pages.openDesirePanel]]
    : []
  return [
    ['chat-more-ai-affection', 'TA 的关系评分', affectionLine(roleId), pages.openAiAffection],
    ['chat-more-emotion', 'TA 此刻的内心状态', emotionLine(roleId), pages.openEmotionCard],
    ...desire,
    ['chat-more-ai-blocked', 'TA 拉黑的角色', blocked ? `${blocked} 个` : '无', pages.openBlockedCharacters],
  ]
}
