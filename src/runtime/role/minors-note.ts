import { isMinorCharacter } from '#src/relations/minors/minor-rules'
import type { Runtime } from '../runtime'

/**
 * A chat between adults is free of the rule for minors. Whatever brings other roles into it names those with whom it
 * holds. Often that is for the user's sake, so only who is described as a minor is called one.
 */
export const minorsNote = (rt: Runtime, readerId: string, otherIds: string[]): string => {
  if (rt.roles.isWithMinor(readerId)) return ''
  const ids = [...new Set(otherIds)].filter((id) => rt.roles.findRole(id) && rt.roles.isWithMinor(id))
  const namesOf = (some: string[]) => some.map(rt.roles.profileName).join('、')
  const minors = namesOf(ids.filter((id) => isMinorCharacter(rt.roles.findRole(id)?.character)))
  const names = namesOf(ids)
  return names && `${minors && `${minors}还没有成年。`}任何与性有关的内容都不能牵涉${names}，不管谁提起。`
}
