export const SIZE = 15
export const CELLS = SIZE * SIZE

/** 0 is empty, 1 the user's black stone, 2 the role's white one. */
export type Stone = 0 | 1 | 2
export type Board = Stone[]

export interface GomokuMove {
  player: 1 | 2
  index: number
  row: number
  col: number
}

export const moveAt = (player: 1 | 2, index: number): GomokuMove => ({
  player,
  index,
  row: Math.floor(index / SIZE),
  col: index % SIZE,
})

const onBoard = (row: number, col: number): boolean => row >= 0 && row < SIZE && col >= 0 && col < SIZE

const DIRECTIONS = [
  [1, 0],
  [0, 1],
  [1, 1],
  [1, -1],
] as const

/** The cells of a line of five or more through that cell, as if the player's stone lay on it; else none. */
export const winningLine = (board: Board, index: number, player: 1 | 2): number[] => {
  const { row, col } = moveAt(player, index)
  const run = (dr: number, dc: number): number[] => {
    const cells: number[] = []
    for (let r = row + dr, c = col + dc; onBoard(r, c) && board[r * SIZE + c] === player; r += dr, c += dc) {
      cells.push(r * SIZE + c)
    }
    return cells
  }
  return DIRECTIONS.map(([dr, dc]) => [index, ...run(dr, dc), ...run(-dr, -dc)]).find(({ length }) => length >= 5) ?? []
}

export const isFiveInRow = (board: Board, index: number, player: 1 | 2): boolean =>
  winningLine(board, index, player).length > 0

const emptyCells = (board: Board): number[] => board.flatMap((stone, index) => (stone ? [] : [index]))

/** Near the middle, and near stones: the role's own a little more than the user's. */
const worth = (board: Board, index: number): number => {
  const { row, col } = moveAt(2, index)
  let sum = 18 - Math.abs(row - 7) - Math.abs(col - 7)
  for (let r = row - 2; r <= row + 2; r += 1) {
    for (let c = col - 2; c <= col + 2; c += 1) {
      const stone = onBoard(r, c) ? board[r * SIZE + c] : 0
      if (stone) sum += (stone === 2 ? 3.2 : 2.8) / Math.max(1, Math.abs(r - row) + Math.abs(c - col))
    }
  }
  return sum
}

/** The move of the player that lives on the device: win, else block, else the best place. -1 on a full board. */
export const fallbackGomokuMove = (board: Board, random: () => number): number => {
  const empty = emptyCells(board)
  const five = (player: 1 | 2) => empty.find((index) => isFiveInRow(board, index, player))
  const forced = five(2) ?? five(1)
  if (forced !== undefined) return forced
  return empty
    .map((index) => ({ index, worth: worth(board, index) + random() * 0.4 }))
    .reduce((best, one) => (one.worth > best.worth ? one : best), { index: -1, worth: Number.NEGATIVE_INFINITY }).index
}

/** Every cell of a stored or a given board; nothing when it has not the size of one. */
export const readBoard = (cells: unknown): Board | null =>
  Array.isArray(cells) && cells.length >= CELLS
    ? cells.slice(0, CELLS).map((cell) => (cell === 1 || cell === 2 ? cell : 0))
    : null

/** The board as 15 lines of X, O and points. */
export const boardText = (board: Board): string =>
  Array.from({ length: SIZE }, (_, row) =>
    board
      .slice(row * SIZE, (row + 1) * SIZE)
      .map((stone) => '.XO'[stone])
      .join(''),
  ).join('\n')
