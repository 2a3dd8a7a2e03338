/** A copy in a random order, every order as likely as any other. */
export const shuffled = <Item>(items: readonly Item[], random: () => number): Item[] => {
  const left = [...items]
  return items.flatMap(() => left.splice(Math.floor(random() * left.length), 1))
}
