import { crc32, deflateSync } from 'node:zlib'

const SIDE = 256
const STREET = 0
const GREEN = 5
const WATER = 6
/** Streets, four kinds of blocks, parks, ponds. */
const COLOURS = [
  255, 255, 255, 242, 236, 226, 236, 229, 216, 245, 241, 233, 232, 226, 220, 200, 222, 176, 168, 208, 224,
]

const chunk = (type: string, data: Buffer): Buffer => {
  const body = Buffer.concat([Buffer.from(type), data])
  const frame = Buffer.alloc(8)
  frame.writeUInt32BE(data.length)
  frame.writeUInt32BE(crc32(body), 4)
  return Buffer.concat([frame.subarray(0, 4), body, frame.subarray(4)])
}

const colourOfBlock = (column: number, row: number): number => {
  const mixed = Math.imul(column * 73_856_093, 19_349_663) ^ Math.imul(row, 83_492_791)
  const kind = ((mixed ^ (mixed >>> 13)) >>> 0) % 24
  if (kind === 0) return WATER
  return kind < 4 ? GREEN : 1 + (kind % 4)
}

/** A PNG of blocks and streets that fits its neighbours, at every zoom. */
export const drawTile = (column: number, row: number): Buffer => {
  const lines = Buffer.alloc(SIDE * (SIDE + 1))
  for (let y = 0; y < SIDE; y++) {
    for (let x = 0; x < SIDE; x++) {
      const isStreet = x % 128 < 10 || y % 128 < 10 || x % 64 < 4 || y % 64 < 4
      const colour = isStreet ? STREET : colourOfBlock(column * 4 + (x >> 6), row * 4 + (y >> 6))
      lines[y * (SIDE + 1) + 1 + x] = colour
    }
  }
  const head = Buffer.alloc(13)
  head.writeUInt32BE(SIDE)
  head.writeUInt32BE(SIDE, 4)
  // Eight bits a pixel, each the number of a colour.
  head.set([8, 3], 8)
  return Buffer.concat([
    Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'),
    chunk('IHDR', head),
    chunk('PLTE', Buffer.from(COLOURS)),
    chunk('IDAT', deflateSync(lines)),
    chunk('IEND', Buffer.alloc(0)),
  ])
}
