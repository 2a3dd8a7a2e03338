import type { Runtime } from '#src/runtime/runtime'
import type { Town } from './town'
import type { TownChanges } from './town-changes'
import type { CitySnapshot } from './types'

const OPERATIONS = [
  'cityCheckin',
  'cityLeave',
  'citySaveMemory',
  'cityEditMemory',
  'cityInvite',
  'cityRespondInvitation',
  'cityCancelInvitation',
  'citySetResidence',
  'cityAddPlace',
  'citySetHome',
  'citySetAllowDormant',
  'cityRunSocial',
  'citySetSocialEnabled',
  'citySetPartner',
  'cityGrantTracking',
  'citySceneSend',
  'citySceneContinue',
  'citySceneClose',
] as const

type TownMembers = Pick<Town, 'getCityMap' | 'getCityPlace' | 'getCityOuting' | 'getDayWithDates'> &
  Pick<TownChanges, (typeof OPERATIONS)[number]> & { refreshCityMap(): Promise<CitySnapshot> }

/** The town is in the phone apps alone, and only Android lets dormant roles live in it. */
export const createTownMembers = (rt: Runtime): Partial<TownMembers> => {
  const { platform } = rt.phone
  if (platform === 'web') return {}
  const operations = OPERATIONS.filter((name) => name !== 'citySetAllowDormant' || platform === 'android').map(
    (name) => {
      const run = async (...args: never[]) => {
        const operation = (await rt.town.changes())[name] as (...args: never[]) => Promise<CitySnapshot>
        return operation(...args)
      }
      return [name, run] as const
    },
  )
  return {
    getCityMap: rt.town.getCityMap,
    getCityPlace: rt.town.getCityPlace,
    getCityOuting: rt.town.getCityOuting,
    getDayWithDates: rt.town.getDayWithDates,
    refreshCityMap: async () => (await rt.town.changes()).refresh(),
    ...Object.fromEntries(operations),
  }
}
