/*
 * Holds people, friendships, groups and talks in memory, and makes the changes that several routes
 * need. A change is written first, then tell adds an event for each person concerned, and last an
 * emitter signals what happened; listeners run synchronously, before the method returns. Lookups
 * such as friendOf and groupOf double as permission checks by throwing, while the methods that
 * change things mostly rely on the caller having used them. The view functions turn records into
 * what may be sent out.
 */
import { EventEmitter } from 'node:events'
import { refusal } from '../routes'

export interface Character {
  name: string
  avatar: string | null
  /** For the server's own use; no route gives it out. */
  persona: string
  /** `speakerKey` of each. */
  friends: Set<string>
}

export interface Person {
  userId: string
  handle: string
  inviteCode: string
  displayName: string
  avatar: string | null
  friends: Set<Person>
  characters: Map<string, Character>
  model?: { revision: number; config: object }
  /** What has changed for this person; the count is the cursor. */
  events: { type: string }[]
}

export interface FriendRequest {
  id: string
  status: 'pending' | 'accepted' | 'rejected' | 'cancelled'
  from: Person
  to: Person
}

/** A person, or one of their characters. */
export interface Speaker {
  person: Person
  characterId?: string
}

export interface Message extends Speaker {
  id: string
  /** Counts up by one within its thread. */
  seq: number
  body: string
  at: number
}

/** A character in a group. */
export interface Seat extends Required<Speaker> {
  membershipEpoch: number
  /**
   * The first message number after the character joined: brought in after 4 messages, it gets 5.
   */
  visibleFromSeq: number
}

export interface Group {
  id: string
  name: string
  members: Set<Person>
  seats: Seat[]
  messages: Message[]
  /**
   * Moves when the group is made and with each message, not when somebody joins.
   */
  updatedAt: number
}

/** The messages between two people, or between two characters. */
export interface Talk {
  between: [Speaker, Speaker]
  messages: Message[]
}

/**
 * Each event name with the arguments its listeners receive.
 */
interface Happenings {
  arrived: [Person]
  asked: [FriendRequest]
  invited: [Group, Person]
  saidInGroup: [Group, Message]
  saidInTalk: [Talk, Message]
  posted: [momentId: string]
  /** A person has new events. */
  told: [Person]
}

/**
 * Equal for two objects that mean the same speaker, which comparing objects would not give. A
 * person as themselves has an empty second part, ["u1",""], distinct from their character,
 * ["u1","r1"].
 */
export const speakerKey = ({ person, characterId = '' }: Speaker) => JSON.stringify([person.userId, characterId])

export const notFound = (what: string) => refusal(404, 'NOT_FOUND', `没有这个${what}`)
export const forbidden = (why: string) => refusal(403, 'FORBIDDEN', why)

export const characterOf = ({ person, characterId = '' }: Speaker): Character => {
  const character = person.characters.get(characterId)
  if (!character) throw notFound('角色')
  return character
}

/** What others may know of a person. */
export const personView = ({ userId, handle, displayName, avatar }: Person) => ({ userId, handle, displayName, avatar })

/**
 * The character's name is looked up at each viewing, so a changed name also shows on old messages.
 * This throws if the character is gone. Without a characterId, nothing is added to the person's
 * view.
 */
export const speakerView = (speaker: Speaker) => ({
  ...personView(speaker.person),
  ...(speaker.characterId && { characterId: speaker.characterId, characterName: characterOf(speaker).name }),
})

export const messageView = (message: Message) => {
  const { id, seq, body, at } = message
  const from = speakerView(message)
  const { characterId, characterName } = from
  return { id, seq: String(seq), body, at: new Date(at).toISOString(), from, characterId, characterName }
}

/** All that the social routes remember, and the changes that several of them make. */
export const createWorld = () => {
  const people = new Map<string, Person>()
  const requests: FriendRequest[] = []
  const groups = new Map<string, Group>()
  const talks = new Map<string, Talk>()
  // Zero lifts Node's warning about many listeners: each waiting events request adds one of its
  // own.
  const happenings = new EventEmitter<Happenings>().setMaxListeners(0)
  /** A phone remembers what earlier servers have named: no later one gives the same ids. */
  const began = crypto.randomUUID().slice(0, 8)
  // Shared by all kinds, so a request numbered 1 may be followed by a message numbered 2.
  let count = 0
  const newId = (kind: string) => `${kind}_${began}_${++count}`

  const tell = (whom: Iterable<Person>, type: string) => {
    for (const person of whom) {
      // Stored before the signal goes out, because a waiting request reads the list once it is
      // woken.
      person.events.push({ type })
      happenings.emit('told', person)
    }
  }

  const append = (messages: Message[], { person, characterId }: Speaker, body: string): Message => {
    // Numbers start at 1 and follow from the length, which holds only as long as messages are
    // appended and not removed. The time comes from world.now, so a replaced clock applies here
    // too.
    const message = { id: newId('msg'), seq: messages.length + 1, person, characterId, body, at: world.now() }
    messages.push(message)
    return message
  }

  const world = {
    people,
    requests,
    groups,
    happenings,
    newId,
    tell,
    /** A test may put another clock here, to let leases run out. */
    now: () => Date.now(),

    /** Every account has a person, from its first social request on. */
    person(userId: string): Person {
      const known = people.get(userId)
      if (known) return known
      // The first person gets handle vemo_1001 and the next vemo_1002, from the number of people
      // known so far.
      const person: Person = {
        userId,
        handle: `vemo_${1001 + people.size}`,
        inviteCode: `vm_inv_${crypto.randomUUID().replaceAll('-', '').slice(0, 12)}`,
        displayName: '',
        avatar: null,
        friends: new Set(),
        characters: new Map(),
        events: [],
      }
      // Entered before the event, so that a listener can already look the person up or act for
      // them.
      people.set(userId, person)
      happenings.emit('arrived', person)
      return person
    },

    // Takes any value from a request: a missing id becomes the text "undefined" and ends as not
    // found. An unknown user gives 404, a known one who is no friend 403.
    friendOf(person: Person, userId: unknown): Person {
      const friend = people.get(String(userId))
      if (!friend) throw notFound('用户')
      if (!person.friends.has(friend)) throw forbidden('你们还不是好友')
      return friend
    },

    groupOf(person: Person, groupId: unknown): Group {
      const group = groups.get(String(groupId))
      if (!group) throw notFound('群')
      if (!group.members.has(person)) throw forbidden('你不在这个群里')
      return group
    },

    ask(from: Person, to: Person): FriendRequest {
      const request: FriendRequest = { id: newId('req'), status: 'pending', from, to }
      // Put in front, so lists of requests come out newest first.
      requests.unshift(request)
      tell([from, to], 'friend.request')
      happenings.emit('asked', request)
      return request
    },

    // Does not ask whether the request is still pending or who decides; callers check that first.
    // Acceptance is announced through befriend as friend.added, other outcomes as friend.request.
    decide(request: FriendRequest, status: FriendRequest['status']) {
      request.status = status
      if (status === 'accepted') world.befriend(request.from, request.to)
      else tell([request.from, request.to], 'friend.request')
    },

    // Friendship is held on both sides, and the two sets must change together, since checks look
    // at only one of them.
    befriend(one: Person, other: Person) {
      one.friends.add(other)
      other.friends.add(one)
      tell([one, other], 'friend.added')
    },

    createGroup(name: string, ...members: Person[]): Group {
      const id = newId('group')
      groups.set(id, { id, name, members: new Set(members), seats: [], messages: [], updatedAt: world.now() })
      tell(members, 'group.changed')
      return groups.get(id)!
    },

    seatOf: (group: Group, speaker: Speaker) => group.seats.find((seat) => speakerKey(seat) === speakerKey(speaker)),

    // The character must exist. Bringing it again returns early, so its seat keeps its starting
    // point and nobody is notified twice.
    bring(group: Group, speaker: Required<Speaker>) {
      characterOf(speaker)
      if (world.seatOf(group, speaker)) return
      group.seats.push({ ...speaker, membershipEpoch: 1, visibleFromSeq: group.messages.length + 1 })
      tell(group.members, 'group.changed')
    },

    sayInGroup(group: Group, speaker: Speaker, body: string): Message {
      // Only a character's seat is checked here. Whether the person belongs to the group is for
      // the caller to settle, as the routes do with groupOf.
      if (speaker.characterId && !world.seatOf(group, speaker)) throw forbidden('这个角色不在群里')
      const message = append(group.messages, speaker, body)
      group.updatedAt = message.at
      tell(group.members, 'group.message')
      // Comes last, so listeners find the message stored and the time updated. A listener that
      // answers at once runs this whole method again before the outer call returns.
      happenings.emit('saidInGroup', group, message)
      return message
    },

    talk(...between: Talk['between']): Talk {
      // Sorted, so both sides reach the same talk whoever opens it. The stored order of the pair
      // stays that of the first opener.
      const key = between.map(speakerKey).sort().join()
      if (!talks.has(key)) talks.set(key, { between, messages: [] })
      return talks.get(key)!
    },

    sayInTalk(talk: Talk, speaker: Speaker, body: string): Message {
      const message = append(talk.messages, speaker, body)
      tell([talk.between[0].person, talk.between[1].person], 'dm.message')
      happenings.emit('saidInTalk', talk, message)
      return message
    },
  }
  return world
}

export type World = ReturnType<typeof createWorld>
