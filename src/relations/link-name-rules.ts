import type { RelationshipLink } from './types'

/**
 * The relationship web knows people by their names. Whoever has another one now keeps their links, unless somebody else
 * bears the old name too. Both maps hold the names by the same ids.
 */
export const followNames = (
  links: RelationshipLink[],
  before: Map<string, string>,
  after: Map<string, string>,
): RelationshipLink[] => {
  const borne = [...before.values(), ...after.values()]
  const renamed = new Map(
    [...before]
      .map(([id, name]) => [name, after.get(id) ?? ''] as const)
      .filter(([old, name]) => old && name && old !== name && borne.filter((one) => one === old).length === 1),
  )
  const nameNow = (name: string) => renamed.get(name) ?? name
  return links.map((link) => ({ ...link, left: nameNow(link.left), right: nameNow(link.right) }))
}

/** As they read where the user goes by another name; without one they stay. */
export const withUserNamed = (links: RelationshipLink[], from: string, to: string): RelationshipLink[] =>
  followNames(links, new Map([['user', from.trim()]]), new Map([['user', to.trim()]]))
