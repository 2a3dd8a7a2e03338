import type { RelationshipLink } from '#src/relations/types'
import { profileTexts } from '#src/runtime/role/user-name-rules'
import type { Settings } from '#src/runtime/types'

export const linkLine = ({ left, right, type, background }: RelationshipLink): string =>
  `- ${left || '未命名'} 与 ${right || '未命名'}：${type || '自定义关系'}${background ? `。背景：${background}` : ''}`

/** A role would take what the user writes of himself for its own life. */
export const WHOSE_WORDS = '用户写的，里面的“我”是用户。'

const KEEP_TO_IT =
  '【关系约束】以上关系与背景属于真实设定。单聊、群聊和朋友圈都必须严格保持身份一致，不得把情敌说成好友、把同事说成家人，也不得编造与设定冲突的新关系。'

/** Who the user is, how everybody is related, and what all roles know. */
export const userContextText = ({
  userProfile,
  relationships,
  sharedMemory,
}: Pick<Settings, 'userProfile' | 'relationships' | 'sharedMemory'>): string => {
  const person = profileTexts(userProfile).join('；')
  const shared = sharedMemory.enabled ? sharedMemory.content.trim() : ''
  return [
    person && `【User 本人设定】${person}`,
    relationships.length > 0 && [`【人物关系网】${WHOSE_WORDS}`, ...relationships.map(linkLine)].join('\n'),
    shared && `【共同记忆库】${WHOSE_WORDS}\n${shared}`,
    relationships.length > 0 && KEEP_TO_IT,
  ]
    .filter(Boolean)
    .join('\n\n')
}
