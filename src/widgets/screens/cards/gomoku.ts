import { html, svg } from 'lit-html'
import type { WidgetData, WidgetSize } from '../../types'
import {
  isShort,
  labelOf,
  link,
  mediumRow,
  metaLine,
  shortRow,
  textLine,
  titleLine,
  widgetLabelRow,
  xsBody,
} from './blocks'

const LINES = 15
const GRID = Array.from({ length: LINES }, (_, at) => `M.5 ${at}.5h14M${at}.5 .5v14`).join('')

const gomokuBoard = (board: number[] | null) => {
  const stone = (player: number, at: number) => {
    if (!player) return []
    const [x, y] = [(at % LINES) + 0.5, Math.floor(at / LINES) + 0.5]
    return svg`<circle class=${player === 1 ? 'p1' : 'p2'} cx=${x} cy=${y} r=".42"/>`
  }
  return html`
    <svg class="ew-board" viewBox="0 0 15 15" aria-hidden="true">
      <rect class="wood" width="15" height="15" /><path class="lines" d=${GRID} />${board?.map(stone)}
    </svg>
  `
}

const RESULTS = new Map([
  ['user', '上一局你赢了'],
  ['assistant', '上一局 TA 赢了'],
  ['draw', '上一局平局'],
])

const statusOf = ({ moves, active, result }: WidgetData['gomoku']): string => {
  if (!moves) return '还没开局'
  return active ? `对局中 · 第 ${moves} 手` : (RESULTS.get(result) ?? '上一局已结束')
}

export const gomokuCard = (size: WidgetSize, game: WidgetData['gomoku']) => {
  const board = gomokuBoard(game.board)
  const name = labelOf('gomoku')
  const goesOn = game.moves > 0 && game.active
  const status = statusOf(game)
  if (size === 'xs') return xsBody(board, titleLine(goesOn ? `第 ${game.moves} 手` : name))
  if (isShort(size)) return shortRow(board, name, textLine(status))
  if (size === 's') return [board, html`<div class="ew-foot">${titleLine(name)}${metaLine(status)}</div>`]
  return mediumRow(board, [widgetLabelRow('gomoku'), titleLine(status), link(goesOn ? '继续对局' : '开一局')])
}
