/**
 * Draws a map tile as SVG from its column and row alone, so the same tile looks the same each
 * time. Colours and the street name come from a hash of coordinates.
 */
const BLOCK = 64
const HOUSES = ['#f2ece2', '#ece5d8', '#f5f1e9', '#e8e2dc']
const PARK = '#c8deb0'
const POND = '#a8d0e0'
const STREETS = ['梧桐路', '旧书街', '桂花巷', '码头路', '钟楼街', '雨伞巷', '南湖路']

const numberOf = (column: number, row: number): number => {
  const mixed = Math.imul(column * 73_856_093, 19_349_663) ^ Math.imul(row, 83_492_791)
  // The unsigned shift keeps the result from being negative, so remainders can serve as indexes.
  return (mixed ^ (mixed >>> 13)) >>> 0
}

const colourOfBlock = (column: number, row: number): string => {
  const kind = numberOf(column, row) % 24
  if (kind === 0) return POND
  return kind < 4 ? PARK : HOUSES[kind % 4]!
}

/** An SVG of blocks and streets that fits its neighbours, at every zoom. Its words say that it is no real place. */
export const drawTile = (column: number, row: number): string => {
  const blocks = Array.from({ length: 16 }, (_, at) => {
    const [x, y] = [at % 4, at >> 2]
    // Even places leave a 16-pixel street before the block, odd ones a 3-pixel gap: place 0 spans
    // 16 to 64, place 1 spans 67 to 128.
    const [left, top] = [x, y].map((place) => place * BLOCK + (place % 2 ? 3 : 16))
    const [right, bottom] = [x, y].map((place) => (place + 1) * BLOCK)
    // Counts blocks across tiles: the first block of column 2 is number 8.
    const colour = colourOfBlock(column * 4 + x, row * 4 + y)
    return `<rect x="${left}" y="${top}" width="${right! - left!}" height="${bottom! - top!}" rx="3" fill="${colour}"/>`
  })
  const street = STREETS[numberOf(column, row) % STREETS.length]
  return `<svg xmlns="http://www.w3.org/2000/svg" width="256" height="256" font-family="sans-serif" font-size="10" fill="#7d7469">
    <path fill="#fff" d="M0 0h256v256H0z"/>${blocks.join('')}
    <text x="40" y="12">${street}</text><text x="168" y="140">练习地图</text>
  </svg>`
}
