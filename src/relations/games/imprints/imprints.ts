import { weekdayStamp } from '#src/agent/history/message-text-rules'
import { spokenText } from '#src/agent/model/silence-rules'
import { withoutOwnName } from '#src/agent/reply/own-name-rules'
import type { ModelReply } from '#src/agent/types'
import { localToday } from '#src/runtime/basics/date-rules'
import { parseLooseJson } from '#src/runtime/basics/loose-json-rules'
import { cutText } from '#src/runtime/basics/text-rules'
import { listOf, recordOf, shortText } from '#src/runtime/basics/value-rules'
import { addressRule, toldUserName } from '#src/runtime/role/user-name-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { DialogueLanguage, RoleProfile } from '#src/runtime/types'
import type { ImprintKind } from '../../types'
import { type ImprintSuggestion, imprintKindLabels, readImprintKind, readImprintLevel } from './imprint-rules'

export interface ImprintQuestion {
  characterId?: string
  prompt: string
  kind: ImprintKind
  /** Lines of what was played before. */
  history: string[]
  /** "voice": the answer is spoken in a call. */
  mode?: 'voice' | ''
  localDate?: string
}

export interface ImprintRequest {
  characterId?: string
  level: number
  kind: ImprintKind | 'mixed'
  /** Texts that need not come again. */
  existing: string[]
  localDate?: string
}

/** A role at the card game: the one that is named, else the active one. */
export interface Imprints {
  /** The role faces a card. A reply without words has an empty text. */
  relationshipGameReply(question: ImprintQuestion): Promise<ModelReply>
  /** Up to three new cards. Nothing is stored until the user accepts one. */
  relationshipQuestionSuggestions(request: ImprintRequest): Promise<ImprintSuggestion[]>
}

const INTENSITY = ['轻柔、不冒犯', '更靠近、允许一点脆弱', '深入但尊重边界，不强迫、不羞辱']

const IN_CALL: Record<DialogueLanguage, string> = {
  en: '现在处于语音通话中：先只用自然英文回答；然后另起一行，严格以“中文：”开头给出完整中文翻译。中文只显示，绝不朗读。',
  zh: '现在处于语音通话中：只用自然中文回答，不要附加英文翻译。',
  auto: '现在处于语音通话中：跟随用户当前使用的语言，一次只说一种语言，不要双语重复。',
}

const readSuggestions = (answer: string, level: number): ImprintSuggestion[] => {
  const list = answer.slice(answer.indexOf('['), answer.lastIndexOf(']') + 1)
  const items = list && parseLooseJson(list)
  if (list && !Array.isArray(items)) throw new Error('候选印记的格式不完整，请再试一次')
  const cards = listOf(items)
    .slice(0, 3)
    .map(recordOf)
    .map(({ kind, level: ownLevel, text }) => ({
      kind: readImprintKind(kind),
      level: readImprintLevel(ownLevel, level),
      text: shortText(text, 500),
    }))
    .filter(({ text }) => text)
  if (!cards.length) throw new Error('这次没有生成可用的候选印记，请再试一次')
  return cards
}

export const createImprints = (rt: Runtime): Imprints => {
  /** The whole role, as it is in its chat, then the game. */
  const ask = (role: RoleProfile, localDate: string | undefined, game: string, message: string, sessionKey: string) => {
    const chat = rt.prompts.buildChatPrompt(role.id, localDate || localToday(rt.phone.clock.now()))
    const system = `${chat}\n\n${game}`
    const options = { roleId: role.id, tools: false } as const
    return rt.models.askModel(system, [{ role: 'user', content: message }], sessionKey, options)
  }

  return {
    async relationshipGameReply({ characterId, prompt, kind, history, mode, localDate }) {
      const card = prompt.trim()
      if (!card) throw new Error('这一枚印记还没有内容')
      const role = rt.roles.requireRole(characterId)
      const name = role.character.name.trim() || '角色'
      const user = toldUserName(role.character.userName) || '用户'
      const game = [
        '你正在和用户玩 Vemo 内置的原创互动「关系印记」。这不是问卷，也不是主持人口吻。',
        `现在轮到你（${name}）面对一枚${imprintKindLabels[kind]}印记。题目是：「${card}」`,
        `请以角色本人身份直接回答或完成它，面对的人是「${user}」。${addressRule(user)}保持人设，有真实情绪，可以犹豫、反问或拒绝，但不要解释游戏规则。`,
        '回复控制在 1 到 4 个自然短句，不使用标题、列表或“作为AI”等措辞，也不要调用任何工具。',
        ...(mode === 'voice' ? [IN_CALL[role.character.dialogueLanguage]] : []),
        ...(history.length ? ['你们刚才留下的痕迹：', ...history.slice(-6).map((line) => `- ${line}`)] : []),
      ].join('\n')
      const message = `现在是${weekdayStamp(rt.phone.clock.now())}。轮到你了。别回避，看着我回答。`
      const reply = await ask(role, localDate, game, message, 'vemo-relationship-imprint')
      return { ...reply, text: withoutOwnName(spokenText(reply.text), name) }
    },

    async relationshipQuestionSuggestions({ characterId, level: wanted, kind, existing, localDate }) {
      const level = readImprintLevel(wanted)
      const kinds = kind === 'mixed' ? '坦白或行动' : imprintKindLabels[kind]
      const known = existing.slice(-50).map((text) => `- ${cutText(text, 180)}`)
      const game = [
        '你正在为 Vemo 的原创双人互动「关系印记」创作候选印记。',
        `请生成 3 枚${kinds}印记，强度要求：${INTENSITY[level - 1]}。要贴合你和用户的相处方式，但不要直接泄露或照抄聊天中的私密原句。`,
        '题目必须能由用户或你本人面对；行动必须安全、自愿、无需证明。避免危险、违法、羞辱、控制、金钱以及未经同意的身体接触。',
        known.length ? ['不要与这些已有内容重复：', ...known].join('\n') : '',
        '只返回严格 JSON 数组，不要代码块和解释。每项格式：{"kind":"truth或action","level":1到3,"text":"题目"}。',
      ]
        .filter(Boolean)
        .join('\n\n')
      const message = '写三枚新的，只把候选交给我确认。'
      const role = rt.roles.requireRole(characterId)
      const { text } = await ask(role, localDate, game, message, 'vemo-relationship-question-maker')
      return readSuggestions(text, level)
    },
  }
}
