import { shortText } from '#src/runtime/basics/value-rules'
import { toldUserName } from '#src/runtime/role/user-name-rules'
import { livePositions } from '../state-rules'
import type { CityPersonId, CityPosition, CityScene, CityState, SceneMessage } from '../types'

/** Lines that a role is told again. */
const HEARD_LINES = 18
const LINE_LENGTH = 1000

const lastVisitKey = (state: CityState, person: CityPersonId, placeId: string): string | undefined => {
  for (let at = state.visits.length - 1; at >= 0; at -= 1) {
    const visit = state.visits[at]!
    if (visit.actor === person && visit.placeId === placeId) return visit.key
  }
  return undefined
}

/** The same people on the same visits meet only once, however often one looks. */
const sceneKey = (
  state: CityState,
  placeId: string,
  members: CityPersonId[],
  positions: Record<CityPersonId, CityPosition>,
): string => {
  const stays = members.map((id) => `${id}:${lastVisitKey(state, id, placeId) ?? positions[id]?.at}`)
  return `${state.socialEpoch ?? 0}:${placeId}:${stays.join('|')}`
}

export const isRoundDue = ({ status, roundDone, roundNeeded }: CityScene): boolean =>
  status === 'active' && roundDone < roundNeeded

const closed = (scene: CityScene, now: number): CityScene => ({
  ...scene,
  status: 'closed',
  endedAt: now,
  revision: scene.revision + 1,
})

/** The user puts the scene away. It opens again only when somebody comes anew. */
export const closeScene = (state: CityState, sceneId: string, now: number): CityState =>
  changeScene(state, sceneId, (scene) => (scene.status === 'active' ? closed(scene, now) : scene))

const withMembers = (scene: CityScene, members: CityPersonId[], now: number): CityScene => {
  const newcomers = members.filter((id) => !scene.members.includes(id))
  const left = scene.members.filter((id) => !members.includes(id))
  return {
    ...scene,
    members,
    newcomers,
    participants: [...new Set([...scene.participants, ...members])],
    revision: scene.revision + 1,
    roundNeeded: scene.roundNeeded + (newcomers.length ? 1 : 0),
    events: [...scene.events, { at: now, joined: newcomers, left }],
  }
}

/** Opens, changes and closes scenes, so that they are as people stand now. `people` are those who take part. */
export const syncScenes = (
  state: CityState,
  { people, newId, now }: { people: CityPersonId[]; newId(): string; now: number },
): CityState => {
  const positions = livePositions(state, now)
  const together = new Map<string, CityPersonId[]>()
  if (state.socialEnabled) {
    for (const id of [...people].sort()) {
      const placeId = positions[id]?.placeId
      if (placeId) together.set(placeId, [...(together.get(placeId) ?? []), id])
    }
  }

  const scenes = state.scenes.map((scene): CityScene => {
    if (scene.status !== 'active') return scene
    const members = together.get(scene.placeId) ?? []
    if (members.length < 2) return { ...closed(scene, now), members: [] }
    together.delete(scene.placeId)
    const key = sceneKey(state, scene.placeId, members, positions)
    if (members.join() !== scene.members.join()) return { ...withMembers(scene, members, now), key }
    return key === scene.key ? scene : { ...scene, key }
  })

  for (const [placeId, members] of together) {
    if (members.length < 2) continue
    const key = sceneKey(state, placeId, members, positions)
    if (scenes.some((scene) => scene.key === key)) continue
    scenes.push({
      id: newId(),
      key,
      placeId,
      status: 'active',
      members,
      participants: members,
      createdAt: now,
      revision: 1,
      roundNeeded: 1,
      roundDone: 0,
      newcomers: members,
      messages: [],
      events: [{ at: now, joined: members, left: [] }],
      error: '',
    })
  }
  const isSame = scenes.length === state.scenes.length && scenes.every((scene, at) => scene === state.scenes[at])
  return isSame ? state : { ...state, scenes }
}

export const findScene = (state: CityState, sceneId: string): CityScene | undefined =>
  state.scenes.find(({ id }) => id === sceneId)

/** `change` answers the very scene when there is nothing to change. */
export const changeScene = (state: CityState, sceneId: string, change: (scene: CityScene) => CityScene): CityState => {
  const scene = findScene(state, sceneId)
  const changed = scene && change(scene)
  return changed === scene ? state : { ...state, scenes: state.scenes.map((one) => (one === scene ? changed! : one)) }
}

export interface SceneLine extends Pick<SceneMessage, 'id' | 'speaker' | 'name' | 'content'> {
  /** The line counts only while nothing has happened in the scene since. */
  revision?: number
}

export const addSceneMessage = (
  state: CityState,
  sceneId: string,
  { id, speaker, name, content, revision }: SceneLine,
  now: number,
): CityState => {
  const scene = findScene(state, sceneId)
  if (scene?.status !== 'active' || !scene.members.includes(speaker)) throw new Error('现场已经变化，你已不在这里')
  if (revision !== undefined && revision !== scene.revision) throw new Error('现场人员已变化，这句话未发送')
  if (scene.messages.some((message) => message.id === id)) return state
  const said = shortText(content, LINE_LENGTH)
  if (!said) throw new Error('请输入一句话')
  const asks = speaker === 'user' ? 1 : 0
  return changeScene(state, sceneId, () => ({
    ...scene,
    messages: [...scene.messages, { id, speaker, name, content: said, at: now, audience: scene.members }],
    revision: scene.revision + asks,
    roundNeeded: scene.roundNeeded + asks,
    error: '',
  }))
}

/** The speaker's name for a role, which would take "你" for itself. */
export const toldSpeaker = ({ speaker, name }: Pick<SceneMessage, 'speaker' | 'name'>): string =>
  speaker === 'user' ? toldUserName(name) || '用户' : name

/** What the role has heard of the scene, its own words included. */
export const sceneHeardLines = ({ messages }: CityScene, roleId: string) =>
  messages
    .filter(({ audience }) => audience.includes(roleId))
    .slice(-HEARD_LINES)
    .map((message) => ({ speaker: message.speaker, name: toldSpeaker(message), content: message.content }))

/** Who speaks in the round that is due: at most three, and another one begins each time. */
export const speakersOf = (scene: CityScene, isAble: (roleId: string) => boolean): string[] => {
  const present = scene.newcomers.filter((id) => scene.members.includes(id))
  const able = [...new Set([...present, ...scene.members])].filter((id) => id !== 'user' && isAble(id))
  const first = (scene.roundNeeded - 1) % (able.length || 1)
  return [...able.slice(first), ...able.slice(0, first)].slice(0, 3)
}
