/*
 * Resolves the caller to a group they belong to, lets the shared world make the change, and
 * answers with a plain view in which the member set and the seats have become arrays. An
 * invitation is the exception: it edits the member set here, so it must also send the notice and
 * raise the event itself.
 */
import { refusal } from '../routes'
import { messageBody, messagePage, type SocialRoutes, textField } from './conventions'
import { characterOf, type Group, messageView, personView, type World } from './world'

const groupView = ({ id, name, members, seats }: Group) => ({
  id,
  name,
  members: [...members].map(personView),
  characters: seats.map((seat) => ({
    characterId: seat.characterId,
    userId: seat.person.userId,
    name: characterOf(seat).name,
    membershipEpoch: seat.membershipEpoch,
  })),
})

/**
 * In the list, the groups are reversed before sorting because the sort is stable: two groups with
 * the same updatedAt then stand with the later made one first.
 */
export const createGroupRoutes = (world: World): SocialRoutes => ({
  'GET /v1/social/groups': ({ me }) => ({
    groups: [...world.groups.values()]
      .filter(({ members }) => members.has(me))
      .reverse()
      .sort((a, b) => b.updatedAt - a.updatedAt)
      .map(({ id, name }) => ({ id, name })),
  }),

  'POST /v1/social/groups': ({ me, body }) => ({ group: groupView(world.createGroup(textField(body.name, 60), me)) }),

  'GET /v1/social/groups/:id': ({ me, ids }) => ({ group: groupView(world.groupOf(me, ids[0])) }),

  'POST /v1/social/groups/:id/invites': ({ me, ids, body }) => {
    const group = world.groupOf(me, ids[0])
    const friend = world.friendOf(me, body.to)
    if (group.members.has(friend)) throw refusal(409, 'MEMBER', '对方已经在群里了')
    group.members.add(friend)
    // The friend has to be in the set by now, because tell walks the members as they are at this
    // moment and the newcomer should hear of the group too.
    world.tell(group.members, 'group.changed')
    world.happenings.emit('invited', group, friend)
    return {}
  },

  'PUT /v1/social/groups/:id/characters/:id': ({ me, ids: [groupId, characterId = ''] }) => {
    world.bring(world.groupOf(me, groupId), { person: me, characterId })
    return {}
  },

  'GET /v1/social/groups/:id/messages': ({ me, ids, query }) => messagePage(world.groupOf(me, ids[0]).messages, query),

  'POST /v1/social/groups/:id/messages': ({ me, ids, body }) => {
    const speaker = { person: me, characterId: body.characterId }
    return { message: messageView(world.sayInGroup(world.groupOf(me, ids[0]), speaker, messageBody(body.body))) }
  },
})
