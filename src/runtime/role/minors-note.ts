import type { Runtime } from '../runtime'

/** A chat between adults is free of the rule for minors. Whatever brings other roles into it names the minors among them. */
export const minorsNote = (rt: Runtime, readerId: string, otherIds: string[]): string => {
  if (rt.roles.isWithMinor(readerId)) return ''
  const minors = [...new Set(otherIds)].filter((id) => rt.roles.findRole(id) && rt.roles.isWithMinor(id))
  const names = minors.map((id) => rt.roles.profileName(id)).join('、')
  return names && `${names}还没有成年：任何与性有关的内容都不能牵涉 TA，不管谁提起。`
}
