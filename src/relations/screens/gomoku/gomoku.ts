import { html, render } from 'lit-html'
import { agent } from '../../../ui/agent'
import { homeAvatarHtml } from '../../../ui/avatar'
import { ask } from '../../../ui/dialog'
import { selectElement, writeClass, writeText } from '../../../ui/elements'
import { hideOverlay, isOverlayShown, showOverlay } from '../../../ui/overlays'
import { isAndroid } from '../../../ui/web-view/platform'
import { fallbackGomokuMove, isFiveInRow, moveAt, SIZE } from '../../games/gomoku-rules'
import { type GomokuState, loadGomokuState, newGomokuState, storeGomokuState } from './board-store'

const PAGE = 'gomoku-page'
const NOT_REMEMBERED = '棋局记忆暂未保存，重新打开棋盘会重试。'

export const createGomokuPage = (): { openGomoku(): void } => {
  let state: GomokuState
  /** Raised by everything after which a late answer of the role has no place. */
  let generation = 0

  const names = () => {
    const { character } = agent().getSettings()
    return { user: character.userName.trim() || '你', role: character.name.trim() || 'TA' }
  }
  const opening = () => `${names().user}执黑棋。落下第一子，这局就开始了。`

  const tell = (text: string): void => writeText('gomoku-memory-status', text)

  const say = (text: string, thinking = false): void => {
    writeText('gomoku-speaker', names().role)
    writeText('gomoku-comment', text)
    writeClass(selectElement('#gomoku-voice')!, 'thinking', thinking)
  }

  /** On Android the role remembers every game, also one that is left in the middle. */
  const remember = async (): Promise<void> => {
    const played = structuredClone(state)
    if (!played.moves.length) return
    const isNewest = () => state.id === played.id && state.revision === played.revision
    try {
      await agent().saveGomokuGame({ ...played, moveCount: played.moves.length })
      if (isNewest()) tell('')
    } catch (error) {
      console.warn('[gomoku-memory]', error)
      if (isNewest()) tell(NOT_REMEMBERED)
    }
  }

  const persist = (): void => {
    state.revision += 1
    try {
      storeGomokuState(state)
    } catch (error) {
      console.warn('[gomoku-board]', error)
      tell('本机棋盘保存失败，请检查存储空间。')
    }
    if (isAndroid()) void remember()
  }

  const cellHtml = (stone: number, index: number) => {
    const { row, col } = moveAt(1, index)
    const last = state.moves[state.moves.length - 1]?.index === index
    const kind = ['', 'black', 'white'][stone]
    const label = `第 ${row + 1} 行，第 ${col + 1} 列${['', '，黑棋', '，白棋'][stone]}`
    return html`<button
      class="cell ${kind} ${last ? 'last' : ''}"
      aria-label=${label}
      ?disabled=${stone !== 0 || !state.active || state.busy}
      @click=${() => playUserGomokuMove(index)}
    ></button>`
  }

  const draw = (): void => {
    const { user, role } = names()
    render(state.board.map(cellHtml), selectElement('#gomoku-board')!)
    render(homeAvatarHtml(agent().getSettings().character.avatar, role), selectElement('#gomoku-avatar')!)
    writeText('gomoku-user', user)
    writeText('gomoku-role', role)
    writeText('gomoku-turn', state.busy ? `${role}在看棋盘` : state.active ? '轮到你' : '这局已经留下')
    const results = {
      '': '',
      user: `${user}赢了这一局。`,
      assistant: `${role}赢了这一局。`,
      draw: '这一局没有分出胜负。',
    }
    writeText('gomoku-result', results[state.result])
  }

  const finish = async (result: 'user' | 'assistant' | 'draw'): Promise<void> => {
    Object.assign(state, { active: false, busy: false, result, status: 'completed' })
    if (result === 'user') state.lastComment = '好。这一局是你赢的。我会记得。'
    if (result === 'draw') state.lastComment = '那就把这盘留在这里。我们谁都没有走。'
    say(state.lastComment)
    persist()
    draw()
    if (isAndroid() || state.saved) return
    const played = state
    const game = { result, moveCount: state.moves.length, lastComment: state.lastComment }
    const saved = await agent()
      .saveGomokuGame(game)
      .catch(() => null)
    if (!saved) return
    played.saved = true
    if (played === state) storeGomokuState(state)
  }

  /** Puts the stone down; true when the game is over with it. */
  const place = (player: 1 | 2, index: number): boolean => {
    state.board[index] = player
    state.moves.push(moveAt(player, index))
    state.busy = false
    persist()
    draw()
    if (isFiveInRow(state.board, index, player)) void finish(player === 1 ? 'user' : 'assistant')
    else if (!state.board.includes(0)) void finish('draw')
    return !state.active
  }

  const playRoleGomokuTurn = async (): Promise<void> => {
    const mine = generation
    const { board, moves, characterId } = state
    state.busy = true
    say(`${names().role}没有立刻落子。\n他在看你刚才那一手。`, true)
    draw()
    const answer = await agent()
      .gomokuMove({ characterId, board: [...board], moves: [...moves] })
      .catch(() => ({ row: -1, col: -1, comment: '这一手先落在这里。别急着猜我在想什么。' }))
    if (mine !== generation || !state.active) return
    const chosen = answer.row < 0 ? -1 : answer.row * SIZE + answer.col
    const index = board[chosen] === 0 ? chosen : fallbackGomokuMove(board, Math.random)
    if (index < 0) {
      void finish('draw')
      return
    }
    state.lastComment = answer.comment
    say(answer.comment)
    place(2, index)
  }

  const isUsersTurn = (): boolean => state.moves[state.moves.length - 1]?.player !== 1

  const playUserGomokuMove = (index: number): void => {
    if (!state.active || state.busy || state.board[index] || !isUsersTurn()) return
    if (!place(1, index)) void playRoleGomokuTurn()
  }

  const restart = async (): Promise<void> => {
    const unfinished = state.active && state.moves.length > 0
    const question = { title: '现在这局还没下完，真的要重新开一局吗？', yes: '重新开局', no: '接着下' }
    if (unfinished && !(await ask(question))) return
    if (unfinished && isAndroid()) {
      state.status = 'abandoned'
      persist()
    }
    generation += 1
    state = newGomokuState(agent().getSettings().activeProfileId)
    say(opening())
    persist()
    draw()
  }

  /** A move that the role is still thinking about is dropped; it thinks again when the board is opened. */
  const leave = (): void => {
    generation += 1
    state.busy = false
    if (state.active) state.status = 'paused'
    persist()
  }

  selectElement('#gomoku-close')!.addEventListener('click', leave)
  selectElement('#gomoku-new')!.addEventListener('click', () => void restart())
  window.addEventListener('morvik-profile-changed', () => {
    if (!isOverlayShown(PAGE)) return
    leave()
    hideOverlay(PAGE)
  })

  return {
    openGomoku() {
      generation += 1
      state = loadGomokuState(agent().getSettings().activeProfileId)
      if (state.active) state.status = 'playing'
      tell('')
      persist()
      say(state.lastComment || (state.moves.length ? '我还记得这盘下到哪里。' : opening()))
      draw()
      showOverlay(PAGE)
      if (state.active && !isUsersTurn()) void playRoleGomokuTurn()
    },
  }
}
