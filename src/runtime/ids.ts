import type { Runtime } from './runtime'

export const randomBase36 = (random: () => number): string =>
  Math.floor(random() * 36 ** 6)
    .toString(36)
    .padStart(6, '0')

export const createNewId = (rt: Pick<Runtime, 'phone'>) => (): string =>
  rt.phone.clock.now().toString(36) + randomBase36(rt.phone.random)

export const hexOf = (bytes: Uint8Array): string =>
  [...bytes].map((byte) => byte.toString(16).padStart(2, '0')).join('')

export const randomUuid = (phone: Pick<Runtime['phone'], 'randomBytes'>): string => {
  const bytes = phone.randomBytes(16)
  bytes[6] = (bytes[6]! & 0x0f) | 0x40
  bytes[8] = (bytes[8]! & 0x3f) | 0x80
  return hexOf(bytes).replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-')
}
