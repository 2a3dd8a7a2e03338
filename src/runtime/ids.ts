import type { Runtime } from './runtime'

export const randomBase36 = (random: () => number): string =>
  Math.floor(random() * 36 ** 6)
    .toString(36)
    .padStart(6, '0')

export const createNewId = (rt: Pick<Runtime, 'phone'>) => (): string =>
  rt.phone.clock.now().toString(36) + randomBase36(rt.phone.random)
