import { logFailure } from '#src/runtime/log-failure'
import { createQueue, createSharedRun } from '#src/runtime/queue'
import { canRoleAct, isDormant } from '#src/runtime/role/role-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { RoleProfile } from '#src/runtime/types'
import { runDailyAffectionRating } from './daily-rating'
import { runInitialPeerRatings } from './peer-ratings'

export interface ForcedRating {
  profileId: string
  name: string
  ok: boolean
  userInitialized: number
  peerInitialized: number
  error: string
}

/** The roles rate the user once a day, and one another when they first meet. */
export interface Ratings {
  /** Looks for due ratings now, and every few minutes while the page is shown. */
  start(): void
  /** One run at a time. */
  runDueAffectionRatings(): Promise<{ ok: true }>
  /** The first ratings that are missing, at once; of one role, or of all. */
  forceInitialAffectionRatings(roleId?: string): Promise<{ ok: boolean; initialized: number; results: ForcedRating[] }>
  /** These roles have just met. */
  queueContactRatings(roleIds: string[]): void
}

const LOOK_EVERY = 5 * 60_000

const canBeAsked = ({ provider }: RoleProfile): boolean => Boolean(provider.apiKey && provider.model)

export const createRatings = (rt: Runtime): Ratings => {
  const inQueue = createQueue()

  const profiles = () => rt.records.settings().profiles
  const isAwake = (roleId: string): boolean => {
    const role = rt.roles.findRole(roleId)
    return role !== undefined && canBeAsked(role) && !isDormant(role)
  }

  const rateAll = async (): Promise<{ ok: true }> => {
    for (const { id } of [...profiles()]) {
      if (isAwake(id)) await logFailure(`[affection] ${id}`, () => runDailyAffectionRating(rt, id))
      if (isAwake(id)) await logFailure(`[character-affection-initial] ${id}`, () => runInitialPeerRatings(rt, id))
    }
    return { ok: true }
  }

  const forceRole = async (role: RoleProfile): Promise<ForcedRating> => {
    const { id } = role
    const name = rt.roles.profileName(id)
    const nothing = { profileId: id, name, ok: false, userInitialized: 0, peerInitialized: 0 }
    if (!canBeAsked(role)) return { ...nothing, error: '尚未配置可用模型' }
    const errors: string[] = []
    const counted = async (whom: string, rate: () => Promise<number>): Promise<number> => {
      try {
        return await rate()
      } catch (error) {
        errors.push(`${whom}：${(error as Error).message || '评分失败'}`)
        return 0
      }
    }
    const userInitialized = role.character.aiAffection.initialized
      ? 0
      : await counted('对用户', async () => Number(await runDailyAffectionRating(rt, id, true)))
    const peerInitialized = await counted('对角色', () => runInitialPeerRatings(rt, id, { force: true }))
    return { profileId: id, name, ok: !errors.length, userInitialized, peerInitialized, error: errors.join('；') }
  }

  const ratings: Ratings = {
    start() {
      if (!rt.phone.page.hidden()) void ratings.runDueAffectionRatings()
      rt.phone.clock.after(LOOK_EVERY, ratings.start)
    },

    runDueAffectionRatings: createSharedRun(rateAll).run,

    async forceInitialAffectionRatings(roleId) {
      const ids = profiles()
        .map(({ id }) => id)
        .filter((id) => !roleId || id === roleId)
      if (!ids.length) throw new Error('没有找到要补评分的角色')
      const results: ForcedRating[] = []
      for (const id of ids) {
        const role = rt.roles.findRole(id)
        if (role) results.push(await forceRole(role))
      }
      const initialized = results.reduce((sum, one) => sum + one.userInitialized + one.peerInitialized, 0)
      return { ok: results.every(({ ok }) => ok), initialized, results }
    },

    queueContactRatings(roleIds) {
      const present = [...new Set(roleIds)].filter((id) => rt.roles.findRole(id))
      if (present.length < 2) return
      void inQueue('contacts', async () => {
        for (const id of present) {
          if (!canRoleAct(rt.roles.findRole(id))) continue
          const rate = () => runInitialPeerRatings(rt, id, { targetIds: present })
          await logFailure(`[character-affection-contact] ${id}`, rate)
        }
      })
    },
  }
  return ratings
}
