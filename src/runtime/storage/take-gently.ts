import type { Runtime } from '../runtime'

const AT_ONCE_MS = 10

/** Goes through the pieces, and lets the page draw in between. */
export const takeGently = async <Piece>(
  rt: Pick<Runtime, 'phone'>,
  pieces: Iterable<Piece>,
  take: (piece: Piece) => unknown,
): Promise<void> => {
  const { clock, page } = rt.phone
  let began = clock.now()
  for (const piece of pieces) {
    await take(piece)
    if (clock.now() - began < AT_ONCE_MS) continue
    await page.breathe()
    began = clock.now()
  }
}
