/*
 * Lets the characters of different people befriend and write to each other. The state lives in
 * `world`: a link is a speaker key in the `friends` set of both characters. Befriending requires
 * that the owners are friends, and a talk requires the link between the characters as well. The
 * list of friends starts from the caller's present friends, so a leftover key alone brings nobody
 * into it.
 */
import { avatarField, messageBody, messagePage, type SocialRoutes, textField } from './conventions'
import { characterOf, forbidden, messageView, type Person, personView, speakerKey, type World } from './world'

export const createCharacterRoutes = (world: World): SocialRoutes => {
  /** Characters meet only where their owners are friends. */
  const pair = (me: Person, [characterId, peerUserId, peerCharacterId]: string[]) => ({
    own: { person: me, characterId },
    peer: { person: world.friendOf(me, peerUserId), characterId: peerCharacterId },
  })

  const talkOf = (me: Person, ids: string[]) => {
    const { own, peer } = pair(me, ids)
    // Looking at one side is enough, because befriending writes the link on both.
    if (!characterOf(own).friends.has(speakerKey(peer))) throw forbidden('两个角色还不是好友')
    return world.talk(own, peer)
  }

  return {
    'PUT /v1/characters/:id': ({ me, ids: [id = ''], body }) => {
      // Saving replaces the whole entry but carries the friends over; an empty set here would lock
      // the character out of its talks.
      me.characters.set(id, {
        name: textField(body.name, 80),
        avatar: avatarField(body.avatar),
        persona: textField(body.persona, 8000, 0),
        friends: me.characters.get(id)?.friends ?? new Set(),
      })
      return {}
    },

    'GET /v1/social/characters/:id/friends': ({ me, ids: [id = ''] }) => ({
      friends: [...me.friends].flatMap((person) =>
        [...person.characters]
          .filter(([characterId]) => me.characters.get(id)?.friends.has(speakerKey({ person, characterId })))
          .map(([characterId, { name }]) => ({ ...personView(person), characterId, name })),
      ),
    }),

    'PUT /v1/social/characters/:id/friends/:id/:id': ({ me, ids }) => {
      const { own, peer } = pair(me, ids)
      // Both are looked up before either is changed, so a lookup that throws leaves no one-sided
      // link.
      const [mine, theirs] = [characterOf(own), characterOf(peer)]
      mine.friends.add(speakerKey(peer))
      theirs.friends.add(speakerKey(own))
      world.tell([me, peer.person], 'character.friend')
      return {}
    },

    'GET /v1/social/characters/:id/dm/:id/:id': ({ me, ids, query }) => messagePage(talkOf(me, ids).messages, query),
    'POST /v1/social/characters/:id/dm/:id/:id': ({ me, ids, body }) => ({
      message: messageView(world.sayInTalk(talkOf(me, ids), pair(me, ids).own, messageBody(body.body))),
    }),
  }
}
