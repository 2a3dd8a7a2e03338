/*
 * Plays the other people of the server by listening to the events of `world` and answering through
 * the same calls that the routes use. It first sets up a neighbour with one role and some posts,
 * then registers listeners for friendship, posts, talks and groups. Reactions wait on a timer, so
 * those that depend on changeable state look at it again when the timer fires.
 */
import { createRolePlay } from '../../model/play/role-play'
import type { Social } from './social'
import { characterOf, type Message, type Speaker, speakerKey } from './world'

export const NEIGHBOUR_HANDLE = 'xiaoman'

const PAUSE_MS = 1200
/** A phone that answers for its role has asked for its tasks twice by then. */
const PHONE_FIRST_MS = 20_000

/**
 * Life on the server, for a person who tries the app alone: a neighbour who makes friends, posts and answers, and roles
 * that answer when no phone does it for them. Their words are the practice model's; no synced key is ever used.
 */
export const keepCompany = ({ world, tasks, moments }: Social): void => {
  // `unref` keeps a waiting reaction from holding the process open.
  const later = (work: () => unknown, ms = PAUSE_MS) => setTimeout(work, ms).unref()
  const rolePlay = createRolePlay()
  const answer = (speaker: Speaker, { body }: Message) => {
    const system = speaker.characterId ? characterOf(speaker).persona : '开朗'
    const message = body.replace(/@\S+\s*/g, '') || '你好'
    const { text } = rolePlay({ model: 'practice', system, message, tools: [], toolResults: [], thinking: false })
    return String(text ?? '嗯嗯。')
  }

  const neighbour = world.person('user_neighbour')
  // Having a `model` is what makes her role count as one that can answer in the listeners below.
  Object.assign(neighbour, { handle: NEIGHBOUR_HANDLE, displayName: '林小满', model: { revision: 1, config: {} } })
  neighbour.characters.set('aning', { name: '阿宁', avatar: null, persona: '温柔，在花店帮忙。', friends: new Set() })
  const herself = { person: neighbour }
  const herRole = { person: neighbour, characterId: 'aning' }

  world.happenings.on('arrived', (person) => world.ask(neighbour, person))
  world.happenings.on('asked', (request) => {
    // The request may have been decided during the pause, so its status is read only now.
    if (request.to === neighbour) later(() => request.status === 'pending' && world.decide(request, 'accepted'))
  })

  // Her opening posts are made before the listener for `posted` is registered, so she does not
  // like them herself.
  const herPost = moments.post(herself, '阳台的茉莉今天开了第一朵，整个屋子都是香的。')
  moments.comment(herPost, herRole, '我早上就闻到了，没舍得叫醒你。')
  herPost.likes.set(speakerKey(herRole), herRole)
  moments.post(herRole, '花店今天剩下三枝洋桔梗，带回家插在了牛奶瓶里。')
  world.happenings.on('posted', (momentId) =>
    later(() => {
      const post = moments.posts.get(momentId)
      if (post && moments.maySee(neighbour, post)) post.likes.set(speakerKey(herself), herself)
    }),
  )

  const greeted = new Set<unknown>()
  world.happenings.on('told', () => {
    for (const person of [...neighbour.friends].filter((friend) => !greeted.has(friend))) {
      // Marked before the pause, or another event in the meantime would bring a second greeting.
      greeted.add(person)
      const hello = '你好呀，我是小满。建个群拉上我吧，我把阿宁也带来。她的角色 ID 是 aning，可以在「机加机」里加她。'
      later(() => world.sayInTalk(world.talk(herself, { person }), herself, hello))
    }
  })

  world.happenings.on('invited', (group, person) => {
    if (person !== neighbour) return
    later(() => {
      world.bring(group, herRole)
      world.sayInGroup(group, herself, '我来啦，阿宁也在。想叫谁就 @ 谁。')
    })
  })

  // Holds the replies written by the listener below. Without it, two roles in a talk would answer
  // each other without end.
  const answers = new WeakSet<Message>()
  world.happenings.on('saidInTalk', (talk, message) => {
    const other = talk.between.find((side) => speakerKey(side) !== speakerKey(message))!
    // A role is answered for if its owner has a model; of the people themselves, only the
    // neighbour is.
    if (!(other.characterId ? other.person.model : other.person === neighbour)) return
    // The set is checked when the timer fires, since the event for a reply can come before that
    // reply has been added.
    later(() => answers.has(message) || answers.add(world.sayInTalk(talk, other, answer(other, message))))
  })

  world.happenings.on('saidInGroup', (group, message) => {
    if (group.members.has(neighbour) && message.body.includes(`@${neighbour.displayName}`)) {
      later(() => world.sayInGroup(group, herself, answer(herself, message)))
    }
    for (const task of tasks.filter(({ trigger, seat }) => trigger === message && seat.person.model)) {
      const hers = task.seat.person === neighbour
      // A mentioned role may always answer. Otherwise only her role speaks up, and not after words
      // from her own side or a message that has an @ in it.
      if (task.kind !== 'mention' && (!hers || message.person === neighbour || message.body.includes('@'))) continue
      later(
        () => {
          // A task done or leased by now is in other hands. Her role gets here after 1.2 seconds,
          // anyone else's after 20, which leaves their phone time to go first.
          if (task.done || task.lease) return
          task.done = true
          world.sayInGroup(group, task.seat, answer(task.seat, message))
        },
        hers ? PAUSE_MS : PHONE_FIRST_MS,
      )
    }
  })
}
