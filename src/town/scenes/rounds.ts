import { linesByDay } from '#src/agent/history/message-text-rules'
import { unlessPassed } from '#src/agent/model/silence-rules'
import { shortLine } from '#src/agent/prompt/prompt-row-rules'
import { wordsWithTransfer } from '#src/role-phone/wallet/wallet-rules'
import { shortText } from '#src/runtime/basics/value-rules'
import { heedTalk } from '#src/runtime/role/own-words'
import type { Runtime } from '#src/runtime/runtime'
import { cleanReply } from '#src/social/groups/member-rules'
import type { CityInvitation, CityScene, LifePlan } from '../types'
import type { Asking, SceneTown } from './asking'
import { addSceneMessage, changeScene, findScene, isRoundDue, sceneHeardLines, speakersOf } from './scene-rules'

const REPLY_LENGTH = 600
const CHAT_LINES = 10

const questionText = ({ nameOf, placeName }: Asking, scene: CityScene, roleId: string, chat: string): string =>
  [
    `你此刻在${placeName(scene.placeId, roleId)}。实际在场：${scene.members.map(nameOf).join('、')}。${
      scene.newcomers.includes(roleId) ? '你刚加入这次相遇，只能知道从你加入后听到的内容。' : ''
    }${chat}`,
    `你实际听到的现场发言：${JSON.stringify(sceneHeardLines(scene, roleId))}`,
    '自然地说一两句话，可以向在场的人打招呼、回应或按人设表达情绪。不要声称读到入场前的对话。只输出你自己的话，最多300字；不想开口只回复 PASS。不要输出JSON、名字前缀或旁白。',
  ].join('\n')

/**
 * Lets up to three roles of a scene speak, one after another. When the user speaks or people come and go, what is
 * being said no longer fits: the round ends unfinished, and the next pass begins it anew.
 */
export const createSceneRounds = (rt: Runtime, town: SceneTown, asking: Asking) => {
  /** Lines that were asked for, whatever has become of them: nobody is asked twice, even if nothing can be saved. */
  const askedFor = new Set<string>()

  return async (sceneId: string): Promise<void> => {
    const begun = findScene(rt.town.state(), sceneId)
    if (!begun || !isRoundDue(begun)) return
    const { revision, roundNeeded: round } = begun
    const isSame = (scene: CityScene | undefined) => scene?.status === 'active' && scene.revision === revision
    const isWanted = () => isSame(findScene(rt.town.state(), sceneId))
    const change = (changes: (scene: CityScene) => Partial<CityScene>) =>
      town.change((state) =>
        changeScene(state, sceneId, (scene) => (isSame(scene) ? { ...scene, ...changes(scene) } : scene)),
      )
    const keepSilent = async (lineId: string, told?: Pick<CityScene, 'error'>) => {
      askedFor.add(lineId)
      await change(({ silent = [] }) => ({ silent: [...silent, lineId], ...told }))
    }

    /** What the role has come for, when it is here on a date or by its own plan. */
    const dateText = (roleId: string, { placeId }: CityScene): string => {
      const now = rt.phone.clock.now()
      const { invitations, lifePlans, positions, visits } = rt.town.state()
      const isHere = (one: CityInvitation | LifePlan) => one.actorId === roleId && one.placeId === placeId
      const isKept = ({ status, kind, endsAt = 0 }: CityInvitation) => status === 'arrived' && !kind && endsAt > now
      const date = invitations.find((one) => isHere(one) && isKept(one))
      if (!date) {
        // What the two agree on in their chat for later is a plan of the role's own.
        const plan = lifePlans.find((one) => isHere(one) && one.startAt <= now && one.endAt > now)
        if (plan) return `你来这里是事先打算好的：「${plan.title}」，${plan.description}\n`
        // Or it has told the user in their chat that it is there by now.
        const { source, at } = positions[roleId] ?? {}
        const visit = source === 'conversation' && visits.find((one) => one.actor === roleId && one.at === at)
        if (!visit || visit.placeId !== placeId) return ''
        return `你在聊天里跟用户说过你到了这里${visit.note && `：「${visit.note}」`}。\n`
      }
      const words = date.note && `，${date.sender === 'user' ? '用户' : '你'}邀请时说：「${date.note}」`
      return `你和用户约好了在${asking.placeName(placeId, roleId)}见面${words}。`
    }

    /** The last words of their chat, while the user and the role have nobody else with them. */
    const chatText = async (roleId: string, { members }: CityScene): Promise<string> => {
      const chat = members.length === 2 && members.includes('user') && rt.conversations.latestConversation(roleId)
      if (!chat) return ''
      const said = rt.conversations.conversationMessages(chat.id).filter(({ event }) => !event)
      await heedTalk(rt, [roleId], said)
      const lines = linesByDay(said.slice(-CHAT_LINES), rt.phone.clock.now(), (message) => {
        const speaker = message.role === 'user' ? asking.nameOf('user') : '你'
        return `${speaker}：${shortLine(wordsWithTransfer(message), 200)}`
      })
      return lines.length ? `\n你们俩平时聊天的最后几句，你当然记得，可以接着说：\n${lines.join('\n')}` : ''
    }

    const speak = async (scene: CityScene, roleId: string, lineId: string) => {
      const chat = await chatText(roleId, scene)
      // That may have taken seconds, in which nothing could be stopped yet.
      if (!isWanted() || !asking.isActive()) throw new Error('The moment has passed')
      const text = await asking.ask({
        roleId,
        label: '现场对话',
        text: dateText(roleId, scene) + questionText(asking, scene, roleId, chat),
        sessionKey: `${sceneId}:${round}:${roleId}`,
        company: scene.members,
        isWanted,
      })
      if (isWanted()) askedFor.add(lineId)
      const name = asking.nameOf(roleId)
      const said = unlessPassed(cleanReply(text, name, scene.members.map(asking.nameOf)))
      if (!said || !asking.isAble(roleId)) return keepSilent(lineId)
      if (/^[[{]/.test(said)) throw new Error('现场回复格式不正确')
      const line = { id: lineId, speaker: roleId, name, content: shortText(said, REPLY_LENGTH), revision }
      await town.change((state) => addSceneMessage(state, sceneId, line, rt.phone.clock.now()))
      rt.phone.events.emit('vemo-city-scene-message', { sceneId, messageId: lineId })
    }

    for (const roleId of speakersOf(begun, asking.isAble)) {
      const scene = findScene(rt.town.state(), sceneId)
      if (!asking.isActive() || !scene || !isSame(scene)) return
      const lineId = `scene:${sceneId}:${round}:${roleId}`
      const isSettled = scene.silent?.includes(lineId) || scene.messages.some(({ id }) => id === lineId)
      if (isSettled || askedFor.has(lineId)) continue
      try {
        await speak(scene, roleId, lineId)
      } catch (error) {
        // Looking away may break a request off. It is made again, unless it was answered.
        if (!isWanted() || (!asking.isActive() && !askedFor.has(lineId))) return
        console.warn('[city-social]', error)
        await keepSilent(lineId, { error: '有位角色暂时没接上话，你可以稍后让大家继续。' })
      }
    }
    await change(() => ({ roundDone: round, newcomers: [], silent: [] }))
  }
}
