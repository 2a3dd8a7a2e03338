import { closedBecause } from '#src/relations/minors/closed-door-rules'
import { logFailure } from '#src/runtime/log-failure'
import { createSharedRun } from '#src/runtime/queue'
import { heedOwnWords } from '#src/runtime/role/own-words'
import type { Runtime } from '#src/runtime/runtime'
import { cancelStaleEncounters, NO_PARTNER } from '../state-rules'
import type { CitySnapshot, CityState } from '../types'
import { createAsking, type SceneTown } from './asking'
import { createCheckinDecisions, lastUserVisit } from './checkin-decisions'
import { createSceneRounds } from './rounds'
import { addSceneMessage, changeScene, closeScene, isRoundDue } from './scene-rules'

/** Lets roles that meet in the town talk, and roles that notice the user come by. */
export interface SceneRunner {
  /** Something has happened: what is due begins soon, unless it is under way. */
  kick(): void
  /** Ends the request that is under way. */
  stop(): void
  members: SceneMembers
}

/** What screens do with scenes. Each answers the town as it is then. */
export interface SceneMembers {
  cityRunSocial(): Promise<CitySnapshot>
  citySetSocialEnabled(on: boolean): Promise<CitySnapshot>
  /** An empty id for nobody. */
  citySetPartner(roleId: string): Promise<CitySnapshot>
  /** Lets the partner see private visits from now on, or no longer; that answers its requests. */
  cityGrantTracking(granted: boolean, requestId?: string): Promise<CitySnapshot>
  citySceneSend(sceneId: string, text: string): Promise<CitySnapshot>
  /** The roles go on talking. */
  citySceneContinue(sceneId: string): Promise<CitySnapshot>
  citySceneClose(sceneId: string): Promise<CitySnapshot>
}

export const createSceneRunner = (rt: Runtime, town: SceneTown): SceneRunner => {
  const asking = createAsking(rt)
  const runRound = createSceneRounds(rt, town, asking)
  const decideNext = createCheckinDecisions(rt, town, asking)
  const now = () => rt.phone.clock.now()
  let scheduled = false

  /** Answers whether there is more to do already. */
  const passes = createSharedRun(async (): Promise<boolean> => {
    const visitKey = lastUserVisit(rt.town.state())?.key
    await town.change((state) => cancelStaleEncounters(state, now()))
    do {
      // Whoever is spoken to answers before others make up their minds.
      for (const { id } of rt.town.state().scenes.filter(isRoundDue)) if (asking.isActive()) await runRound(id)
    } while (await decideNext())
    const after = rt.town.state()
    return lastUserVisit(after)?.key !== visitKey || after.scenes.some(isRoundDue)
  })

  const run = async (): Promise<void> => {
    const isMine = !passes.underWay()
    if ((await passes.run()) && isMine) kick()
  }

  const kick = () => {
    asking.stop('unwanted')
    if (scheduled || passes.underWay() || !asking.isActive()) return
    scheduled = true
    rt.phone.clock.after(0, () => {
      scheduled = false
      void logFailure('[city-social]', run)
    })
  }

  /** Begins at once with what the change asks for. */
  const thenKick = async (changed: Promise<CitySnapshot>): Promise<CitySnapshot> => {
    const snapshot = await changed
    kick()
    return snapshot
  }

  const withAnsweredRequests = (state: CityState, status: 'approved' | 'declined' | 'expired') =>
    state.trackingRequests.map((request) => (request.status === 'pending' ? { ...request, status } : request))

  return {
    kick,
    stop: asking.stop,
    members: {
      async cityRunSocial() {
        await run()
        return rt.town.getCityMap()
      },

      citySetSocialEnabled(on) {
        if (!on) asking.stop()
        const socialEnabled = on === true
        return thenKick(
          town.change((state) => {
            const socialEpoch = (state.socialEpoch ?? 0) + (socialEnabled ? 1 : 0)
            return cancelStaleEncounters({ ...state, socialEnabled, socialEpoch }, now())
          }),
        )
      },

      async citySetPartner(roleId) {
        if (roleId) rt.roles.requireRole(roleId)
        const sign = rt.roles.minorSign(roleId)
        if (sign) throw new Error(closedBecause(sign))
        asking.stop()
        return town.change((state) => {
          if (state.partner.actorId === roleId && state.partner !== NO_PARTNER) return state
          const partner = { ...NO_PARTNER, actorId: roleId }
          const trackingRequests = withAnsweredRequests(state, 'expired')
          return cancelStaleEncounters({ ...state, partner, trackingRequests }, now())
        })
      },

      cityGrantTracking(granted, requestId) {
        asking.stop()
        return town.change((state) => {
          const { actorId } = state.partner
          if (!rt.roles.findRole(actorId)) throw new Error('请先设置正宫')
          const isOpen = ({ id, status, actorId: from }: CityState['trackingRequests'][number]) =>
            id === requestId && status === 'pending' && from === actorId
          if (requestId && !state.trackingRequests.some(isOpen)) throw new Error('这份申请已经失效')
          // Also when the clock was set back since: no visit from before the grant counts as new.
          const grantedAt = () => state.visits.reduce((latest, { at }) => Math.max(latest, at), now())
          const partner = granted
            ? { actorId, tracking: true, grantedAt: grantedAt(), grantId: rt.newId() }
            : { ...NO_PARTNER, actorId }
          const trackingRequests = withAnsweredRequests(state, granted ? 'approved' : 'declined')
          return cancelStaleEncounters({ ...state, partner, trackingRequests }, now())
        })
      },

      citySceneSend(sceneId, text) {
        heedOwnWords(rt, text)
        return thenKick(
          town.change((state) => {
            const line = { id: rt.newId(), speaker: 'user', name: rt.roles.userDisplayName(), content: text }
            return addSceneMessage(state, sceneId, line, now())
          }),
        )
      },

      citySceneContinue: (sceneId) =>
        thenKick(
          town.change((state) => {
            const next = changeScene(state, sceneId, (scene) =>
              scene.status === 'active'
                ? { ...scene, roundNeeded: scene.roundNeeded + 1, revision: scene.revision + 1, error: '' }
                : scene,
            )
            if (next === state) throw new Error('这场相遇已结束')
            return next
          }),
        ),

      citySceneClose: (sceneId) => thenKick(town.change((state) => closeScene(state, sceneId, now()))),
    },
  }
}
