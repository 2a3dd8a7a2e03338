import { html, render } from 'lit-html'
import type { ChatActivity } from '#src/agent/types'
import { agent } from '#src/ui/agent'
import { selectElement, writeClass, writeText } from '#src/ui/elements'
import { addMarkup } from '#src/ui/late-screen'
import { ask } from '#src/ui/overlays/dialog'
import { hideOverlay, isOverlayShown, showOverlay } from '#src/ui/overlays/overlays'
import { pages } from '#src/ui/pages'
import { phone } from '#src/ui/phone'
import { isCallActive, onTalkChanged } from '#src/ui/talk-state'
import { isAndroid, isNativeApp } from '#src/ui/web-view/platform'
import { fallbackGomokuMove, isFiveInRow, moveAt, SIZE, winningLine } from '../../games/gomoku/gomoku-rules'
import { createCallMode } from '../call-mode'
import { playerFaceHtml, playerNames } from '../players'
import { type GomokuState, loadGomokuState, newGomokuState, storeGomokuState } from './board-store'
import markup from './gomoku.html?raw'
import './gomoku.css'

const PAGE = 'gomoku-page'
const NOT_STORED = '本机棋盘保存失败，请检查存储空间。'
const NOT_REMEMBERED = '棋局记忆暂未保存，重新打开棋盘会重试。'

/** They run through the middle of the cells, with the five points of a real board. */
const linesHtml = () => html`
  <svg viewBox="-0.5 -0.5 15 15" aria-hidden="true">
    <path stroke-width="0.035" d=${Array.from({ length: SIZE }, (_, at) => `M0 ${at}h14M${at} 0v14`).join('')} />
    <path stroke-width="0.24" d="M3 3h.01M11 3h.01M7 7h.01M3 11h.01M11 11h.01" />
  </svg>
`

export const createGomokuPage = (): { openGomoku(inCall?: boolean): void } => {
  addMarkup(markup)
  let state: GomokuState
  /** Raised by everything after which a late answer has no place. */
  let gomokuGeneration = 0

  const activeRoleId = () => agent().getSettings().activeProfileId
  const lastMove = () => state.moves[state.moves.length - 1]
  const opening = () => `${playerNames().user}执黑棋。落下第一子，这局就开始了。`

  const gomokuCallContext = (): ChatActivity => ({
    type: 'gomoku',
    characterId: state.characterId,
    moveCount: state.moves.length,
    turn: state.busy ? 'assistant' : 'user',
    result: state.result,
    recentMoves: state.moves.slice(-4).map(({ player, row, col }) => ({ player, row, col })),
  })

  const isLive = (): boolean => callMode.talk()?.state.liveMode === true

  const drawVoiceButton = (): void => {
    writeText('gomoku-call', isLive() ? '● 通话中' : '语音')
    writeClass(selectElement('#gomoku-call')!, 'on', isLive())
  }

  const callMode = createCallMode('gomoku', { activity: gomokuCallContext }, drawVoiceButton)

  const speakGomokuComment = (text: string): void => {
    const talk = callMode.talk()
    if (!text || !isLive() || !talk?.isQuiet()) return
    void talk.sayAside(() => text, { speaking: '他一边落子，一边对你说…', failed: '这一手只留下了文字' })
  }

  const tell = (text: string): void => writeText('gomoku-memory-status', text)
  const takeBack = (text: string): void => {
    if (selectElement('#gomoku-memory-status')!.textContent === text) tell('')
  }

  const showGomokuComment = (text: string, thinking = false): void => {
    writeText('gomoku-speaker', playerNames().assistant)
    writeText('gomoku-comment', text)
    writeClass(selectElement('#gomoku-voice')!, 'thinking', thinking)
  }

  /** On Android the role remembers every game, also one that is left in the middle. */
  const queueGomokuMemorySave = async (): Promise<void> => {
    const played = structuredClone(state)
    if (!played.moves.length) return
    try {
      await agent().saveGomokuGame({ ...played, moveCount: played.moves.length })
      if (state.id === played.id && state.revision === played.revision) takeBack(NOT_REMEMBERED)
    } catch (error) {
      console.warn('[gomoku-memory]', error)
      if (state.id === played.id) tell(NOT_REMEMBERED)
    }
  }

  const persistGomokuState = (): void => {
    state.revision += 1
    try {
      storeGomokuState(state)
      takeBack(NOT_STORED)
    } catch (error) {
      console.warn('[gomoku-board]', error)
      tell(NOT_STORED)
    }
    if (isAndroid()) void queueGomokuMemorySave()
  }

  const cellHtml = (stone: number, index: number, won: number[]) => {
    const { row, col } = moveAt(1, index)
    const marks = [
      ['', 'black', 'white'][stone],
      lastMove()?.index === index && 'last',
      won.length && (won.includes(index) ? 'won' : 'beside'),
    ]
    return html`<button
      class="cell ${marks.filter(Boolean).join(' ')}"
      aria-label="第 ${row + 1} 行，第 ${col + 1} 列${['', '，黑棋', '，白棋'][stone]}"
      ?disabled=${stone !== 0 || !state.active || state.busy}
      @click=${() => playUserGomokuMove(index)}
    ></button>`
  }

  const renderGomokuBoard = (): void => {
    const { board, busy, active, result } = state
    const names = playerNames()
    const last = lastMove()
    const won = last ? winningLine(board, last.index, last.player) : []
    render([linesHtml(), board.map((stone, index) => cellHtml(stone, index, won))], selectElement('#gomoku-board')!)
    render(playerFaceHtml('assistant', busy), selectElement('#gomoku-avatar')!)
    writeText('gomoku-user', names.user)
    writeText('gomoku-role', names.assistant)
    writeText('gomoku-turn', busy ? `${names.assistant}在看棋盘` : active ? '轮到你' : '这局已经留下')
    writeText('gomoku-result', result === 'draw' ? '这一局没有分出胜负。' : result && `${names[result]}赢了这一局。`)
  }

  /** Off Android only a finished game is remembered. */
  const recordResult = async (): Promise<void> => {
    const played = state
    const { result, moves, lastComment } = played
    const saved = await agent()
      .saveGomokuGame({ result, moveCount: moves.length, lastComment })
      .catch(() => null)
    played.saved = Boolean(saved)
    if (played === state) persistGomokuState()
  }

  const finishGomoku = (result: 'user' | 'assistant' | 'draw'): void => {
    Object.assign(state, { active: false, result, status: 'completed' })
    if (result === 'user') state.lastComment = '好。这一局是你赢的。我会记得。'
    if (result === 'draw') state.lastComment = '那就把这盘留在这里。我们谁都没有走。'
    showGomokuComment(state.lastComment)
    if (!isAndroid()) void recordResult()
  }

  const place = (player: 1 | 2, index: number): void => {
    state.board[index] = player
    state.moves.push(moveAt(player, index))
    state.busy = false
    if (isFiveInRow(state.board, index, player)) finishGomoku(player === 1 ? 'user' : 'assistant')
    else if (!state.board.includes(0)) finishGomoku('draw')
    persistGomokuState()
    renderGomokuBoard()
  }

  const isRolesTurn = (): boolean => state.active && lastMove()?.player === 1

  const playRoleGomokuTurn = async (): Promise<void> => {
    if (!isRolesTurn()) return
    const mine = gomokuGeneration
    const { board, moves, characterId } = state
    state.busy = true
    showGomokuComment(`${playerNames().assistant}没有立刻落子。\n他在看你刚才那一手。`, true)
    renderGomokuBoard()
    const { row, col, comment } = await agent()
      .gomokuMove({ characterId, board: [...board], moves: [...moves], mode: isLive() ? 'voice' : '' })
      .catch(({ comment }) => ({ row: -1, col: -1, comment: comment || '这一手先落在这里。别急着猜我在想什么。' }))
    if (mine !== gomokuGeneration) return
    const chosen = row * SIZE + col
    state.lastComment = comment
    showGomokuComment(comment)
    place(2, board[chosen] === 0 ? chosen : fallbackGomokuMove(board, Math.random))
    speakGomokuComment(comment)
  }

  const playUserGomokuMove = (index: number): void => {
    if (!state.active || state.board[index] || isRolesTurn()) return
    place(1, index)
    void playRoleGomokuTurn()
  }

  const restartGomoku = async (): Promise<void> => {
    const mine = gomokuGeneration
    const isUnfinished = () => state.active && state.moves.length > 0
    const question = { title: '现在这局还没下完，真的要重新开一局吗？', yes: '重新开局', no: '接着下' }
    if (isUnfinished() && !(await ask(question))) return
    // Another role may have come while the question stood; its board is not the one that was meant.
    if (mine !== gomokuGeneration) return
    if (isUnfinished()) {
      state.status = 'abandoned'
      persistGomokuState()
    }
    gomokuGeneration += 1
    state = newGomokuState(state.characterId)
    showGomokuComment(opening())
    persistGomokuState()
    renderGomokuBoard()
  }

  /** A move that the role is still thinking about is dropped; it thinks again when the board is opened. */
  const closeGomoku = (): void => {
    gomokuGeneration += 1
    state.busy = false
    if (state.active) state.status = 'paused'
    persistGomokuState()
    hideOverlay(PAGE)
  }

  const openGomoku = (inCall = false): void => {
    // It comes to lie above the call, also when it was open beneath it.
    hideOverlay(PAGE)
    gomokuGeneration += 1
    state = loadGomokuState(activeRoleId())
    if (state.active) state.status = 'playing'
    tell('')
    persistGomokuState()
    showGomokuComment(state.lastComment || (state.moves.length ? '我还记得这盘下到哪里。' : opening()))
    renderGomokuBoard()
    callMode.set(inCall)
    showOverlay(PAGE, { hidden: () => callMode.set(false) })
    void playRoleGomokuTurn()
  }

  const goToVoice = async (): Promise<void> => {
    if (isNativeApp() && isCallActive()) {
      closeGomoku()
      await pages.returnToCall()
    } else if (await pages.openWalkie(true)) openGomoku(true)
  }

  onTalkChanged(drawVoiceButton)
  selectElement('#gomoku-call')!.addEventListener('click', goToVoice)
  selectElement('#gomoku-close')!.addEventListener('click', closeGomoku)
  selectElement('#gomoku-new')!.addEventListener('click', restartGomoku)
  phone().events.on('morvik-profile-changed', () => {
    if (isOverlayShown(PAGE) && state.characterId !== activeRoleId()) closeGomoku()
  })

  return { openGomoku }
}
