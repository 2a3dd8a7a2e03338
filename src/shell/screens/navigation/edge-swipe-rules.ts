const ENGAGE = 14

export type Step = 'wait' | 'refuse' | 'engage'

/** What the first pixels of a touch at the edge mean. */
export const firstStep = (dx: number, dy: number): Step => {
  if ((Math.abs(dy) > 10 && Math.abs(dy) > Math.abs(dx)) || dx < -8) return 'refuse'
  return dx > ENGAGE ? 'engage' : 'wait'
}

export const completesBack = (progress: number, velocity: number): boolean => progress > 0.32 || velocity > 0.45
