/** What suits an hour: from, until, and the cells that open it. The night goes on after midnight. */
const TODAY_BUCKETS: [from: number, until: number, targets: string[]][] = [
  [5, 11, ['home-world', 'home-baby', 'home-diary']],
  [11, 14, ['home-gomoku', 'home-world', 'home-message-center']],
  [14, 18, ['home-gomoku', 'home-world-map', 'home-baby']],
  [18, 23, ['home-mood', 'home-imprint', 'home-gomoku']],
  [23, 29, ['home-mood', 'home-diary', 'home-imprint']],
]

const FILLERS = ['home-imprint', 'home-mood', 'home-diary', 'home-baby', 'home-gomoku']

/**
 * Cells that lead somewhere now: the hour's own, turned with the weekday, then others until
 * there are `atLeast`; never more than three.
 */
export const todayTargets = (
  { hour, weekday }: { hour: number; weekday: number },
  atLeast: number,
  leads: (id: string) => boolean,
): string[] => {
  const clock = hour < 5 ? hour + 24 : hour
  const [first, ...others] = TODAY_BUCKETS.find(([from, until]) => clock >= from && clock < until)![2].filter(leads)
  const turn = others.length ? weekday % others.length : 0
  const own = first ? [first, ...others.slice(turn), ...others.slice(0, turn)] : []
  const more = FILLERS.filter((id) => leads(id) && !own.includes(id))
  return [...own, ...more.slice(0, Math.max(0, atLeast - own.length))]
}
