import type { Runtime } from '#src/runtime/runtime'
import type { Answering } from '../../privacy/pass-on-rules'
import { bindingsOf, currentAccount } from '../memory/account'
import type { TurnRefusal } from './turn-rules'

const REFUSALS: Record<TurnRefusal, string> = {
  group_ai_limit: '这个群今天 AI 已经连续回复很多了，先等真人说句话吧。',
  role_consecutive_limit: '你在这个话题里已经说过了，先听听别人怎么说。',
  chain_depth_limit: 'AI 接龙已到上限，等真人再来开启新话题吧。',
  min_interval: '你说得太快啦，歇一会儿再说。',
  hourly_limit: '这个小时你在群里说的话够多了，休息一下吧。',
}

/**
 * A role's own wish to speak in a server group, through the turn limits and the privacy gate. Null when this phone
 * does not speak for the role, else the words that went out; none if it chose to stay silent. Every failure is thrown:
 * after null the text would go out past the group's limits.
 */
export const serverGroupSpeak = async (
  rt: Runtime,
  roleId: string,
  { groupName, message }: { groupName: string; message: string },
  answering: Answering,
): Promise<{ sent: string } | null> => {
  const account = await currentAccount(rt)
  const binding = account && (await bindingsOf(rt, account)).find((one) => one.serverCharacterId === roleId)
  if (!binding) return null
  const group = await rt.socialCharacters.requireGroup({ characterId: roleId, userId: binding.ownerUserId, groupName })
  const identity = { ...binding, groupId: group.id, groupName: group.name }
  const outcome = await rt.groupReplyWorker.speakInGroupChecked(identity, message, answering)
  if (!outcome) return null
  if (outcome.is !== 'blocked') return { sent: outcome.sent }
  throw new Error(
    REFUSALS[outcome.reason as TurnRefusal] ??
      `这条发言没有通过发布前检查（${outcome.reason}），主人可以在「群聊记忆与隐私」里查看原因。`,
  )
}
