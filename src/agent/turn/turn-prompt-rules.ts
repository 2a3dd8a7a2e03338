import type { PlatformName } from '#src/platform/types'
import { clamp } from '#src/runtime/basics/value-rules'
import type { DialogueLanguage } from '#src/runtime/types'
import type { ChatActivity } from '../types'

const CALL = `

【实时语音通话】你们正在进行一通实时语音电话。用户的话是设备刚刚听写成文字的，所以你确实听见了。像打电话一样自然、简短地回答；不要说自己听不见、不能朗读或语音出了问题，也不要解释技术链路。`

const CALL_LANGUAGE: Record<DialogueLanguage, string> = {
  en: '先只用自然的英语回答；然后另起一行，以“中文：”开头写出这段英语的完整中文翻译。“中文：”之前不要出现中文，调用工具时也先不写它；英语用来说，中文只用来显示。',
  zh: '只用自然的中文回答，不附英文翻译。',
  auto: '跟随用户这句话的主要语言，一次只说一种语言，不要双语重复。',
}

const CALL_IN_APP = `

再次强调：这是一通正在进行的双向电话，不是文字聊天。你的回复会被实时朗读，每一句话都直接说出口就好；不要调用 send_voice_message 或任何发送消息、语音条、图片、表情的工具，也不要说“我给你发了条语音/消息”。`

const ONLY_LINES = '只输出实际说出口的台词，不写动作、神态、场景，也不写括号旁白和状态栏。'

/** A call is spoken: what the role must know of it. */
export const callPrompt = (language: DialogueLanguage, platform: PlatformName): string =>
  CALL + (CALL_LANGUAGE[language] ?? CALL_LANGUAGE.auto) + (platform === 'web' ? '' : CALL_IN_APP) + ONLY_LINES

/** The chat holds the whole reply. */
export const brokenOffPrompt = (sentence = ''): string =>
  sentence && `\n\n【上次没说完】你上一次说到「${sentence}」时停下了。后面如果还有话，用户没有听到。`

const onBoard = (position: number): number => clamp(Math.round(position) + 1, 1, 15)

const gameState = ({ result, turn }: ChatActivity): string => {
  if (result === 'user') return '用户已经赢了'
  if (result === 'assistant') return '你已经赢了'
  if (result === 'draw') return '这局已经和棋'
  return turn === 'assistant' ? '现在轮到你落白棋' : '现在轮到用户落黑棋'
}

/** The game that runs beside the chat. */
export const gomokuPrompt = (game: ChatActivity): string => {
  const moves = (game.recentMoves ?? [])
    .slice(-4)
    .map(
      ({ row, col, player }) => `${player === 2 ? '你用白棋' : '用户用黑棋'}落在第${onBoard(row)}行第${onBoard(col)}列`,
    )
  return `

【正在一起下五子棋】用户此刻正和你在 Vemo 的五子棋页面下同一局棋：用户执黑，你执白，已经下了 ${Math.max(0, game.moveCount || 0)} 手。${gameState(game)}。${moves.length ? `最近几手是：${moves.join('；')}。` : ''}这是你们现在真实在一起做的事，不是用户假设的情景；可以自然地聊这局棋，但不要假装看见没有告诉你的东西。`
}
