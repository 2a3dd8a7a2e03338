/** Read-only all the way down. */
export type Frozen<T> = T extends object ? { readonly [Key in keyof T]: Frozen<T[Key]> } : T

/** Freezes plain data all the way down. What is frozen already is taken to be so throughout. */
export const deepFreeze = <T>(value: T): T => {
  if (Object.isFrozen(value)) return value
  for (const key in value) if (typeof value[key] === 'object') deepFreeze(value[key])
  return Object.freeze(value)
}
