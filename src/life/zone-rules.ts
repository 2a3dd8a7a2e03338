/** Making a formatter is slow and depends on nothing but the zone's name, so each answer is kept. */
const known = new Map<string, boolean>()

const isTimeZone = (zone: string): boolean => {
  const answer = known.get(zone)
  if (answer !== undefined) return answer
  let valid = true
  try {
    new Intl.DateTimeFormat('en', { timeZone: zone })
  } catch {
    valid = false
  }
  known.set(zone, valid)
  return valid
}

/** The zone when the phone knows it, else the fallback, else UTC. */
export const validTimeZone = (zone: string, fallback: string): string =>
  [zone.trim(), fallback].find(isTimeZone) ?? 'UTC'
