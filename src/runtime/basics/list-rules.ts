/** A copy in a random order, every order as likely as any other. */
export const shuffled = <Item>(items: readonly Item[], random: () => number): Item[] => {
  const left = [...items]
  return items.flatMap(() => left.splice(Math.floor(random() * left.length), 1))
}

/** Every id once: where it first stood, in its latest form. */
export const eachOnce = <Item extends { id: string }>(items: readonly Item[]): Item[] => [
  ...new Map(items.map((item) => [item.id, item])).values(),
]

/** A copy. Of two made in the same moment, the one added later comes first. */
export const newestFirst = <Item extends { createdAt: number }>(items: readonly Item[]): Item[] =>
  [...items].reverse().sort((a, b) => b.createdAt - a.createdAt)
