/*
 * Turns what is said in groups into tasks for the seated characters, and lets each owner's phone
 * work through them. The world's saidInGroup event creates tasks; a phone lists them, claims one
 * for a limited time and gets a token, then completes it with that token or gives it back. A lease
 * ends by the clock alone, compared at each use, so no timer has to run. The task list is shared
 * with whoever created these routes.
 */
import { refusal } from '../routes'
import { invalid, messageBody, numberIn, type SocialRoutes, textField } from './conventions'
import {
  characterOf,
  type Group,
  type Message,
  notFound,
  type Person,
  type Seat,
  speakerKey,
  type World,
} from './world'

/** A character's turn to answer, offered to its owner's phone. */
export interface ReplyTask {
  id: string
  group: Group
  seat: Seat
  kind: 'mention' | 'topic'
  trigger: Message
  /** Stays after it has run out or was given back. */
  lease?: { token: string; until: number }
  /**
   * Final: set by an answer, a pass, a refusal without a lease, or a newer topic for the same
   * seat.
   */
  done: boolean
}

/**
 * Counted from when the triggering message was said; older tasks drop out of the list.
 */
const OFFERED_MS = 15 * 60_000
/** The server's own count; it has nothing to do with the count on a phone. */
const POLICY_REVISION = 7

const taskView = ({ id, group, seat, kind, trigger }: ReplyTask) => ({
  taskId: id,
  characterId: seat.characterId,
  groupId: group.id,
  groupName: group.name,
  triggerKind: kind,
  triggerSeq: String(trigger.seq),
  membershipEpoch: seat.membershipEpoch,
  visibleFromSeq: String(seat.visibleFromSeq),
})

/** Whoever is named gets a task. What a person says is also a topic for all others, until the next thing is said. */
export const createReplyTasks = (world: World): { tasks: ReplyTask[]; routes: SocialRoutes } => {
  const tasks: ReplyTask[] = []
  const isLeased = ({ lease }: ReplyTask) => lease !== undefined && lease.until > world.now()

  world.happenings.on('saidInGroup', (group, trigger) => {
    for (const seat of group.seats) {
      const named = trigger.body.includes(`@${characterOf(seat).name}`)
      if (speakerKey(seat) === speakerKey(trigger) || (trigger.characterId && !named)) continue
      // A new task for this seat closes its older topic, unless a phone is at work on it. Mentions
      // stay open, since each was addressed to the character.
      for (const old of tasks) old.done ||= old.seat === seat && old.kind === 'topic' && !isLeased(old)
      tasks.push({ id: world.newId('task'), group, seat, kind: named ? 'mention' : 'topic', trigger, done: false })
    }
  })

  const openTask = (me: Person, taskId?: string): ReplyTask => {
    const task = tasks.find(({ id, seat }) => id === taskId && seat.person === me)
    if (!task) throw notFound('任务')
    if (task.done) throw refusal(409, 'TASK_DONE', '任务已经结束')
    // Called for its refusal: the owner must still be in the group.
    world.groupOf(me, task.group.id)
    return task
  }

  const requireLease = (task: ReplyTask, token: unknown) => {
    // The token alone is not enough: the right one is refused once its time has run out.
    if (!isLeased(task) || task.lease?.token !== token) throw refusal(409, 'LEASE_LOST', '租约已失效')
  }

  const routes: SocialRoutes = {
    'GET /v1/social/reply-tasks': ({ me, query }) => ({
      tasks: tasks
        .filter((task) => task.seat.person === me && task.group.members.has(me))
        .filter((task) => !task.done && !isLeased(task) && task.trigger.at > world.now() - OFFERED_MS)
        .slice(0, numberIn(query, 'limit') ?? 10)
        .map(taskView),
    }),

    'POST /v1/social/reply-tasks/:id/claim': ({ me, ids, body }) => {
      const task = openTask(me, ids[0])
      textField(body.deviceId, 128)
      // Written as a negation so that a missing or non-numeric value is refused too, since
      // comparisons with it are false.
      if (!(body.ttlSec >= 1 && body.ttlSec <= 600)) throw invalid('ttlSec 是 1 到 600')
      if (isLeased(task)) throw refusal(409, 'TASK_LEASED', '任务已被领取')
      // Replaces any lease that has run out. The fresh token shuts out the earlier holder, should
      // it answer late.
      task.lease = { token: crypto.randomUUID(), until: world.now() + body.ttlSec * 1000 }
      return { leaseToken: task.lease.token, triggerSeq: String(task.trigger.seq), policyRevision: POLICY_REVISION }
    },

    'POST /v1/social/reply-tasks/:id/complete': ({ me, ids, body }) => {
      const task = openTask(me, ids[0])
      requireLease(task, body.leaseToken)
      if (body.policyRevision !== POLICY_REVISION) throw refusal(409, 'POLICY_CHANGED', '规则已更新')
      // Checked before the task is closed, so if the text is refused the phone keeps its lease and
      // can try again. A pass ends the task without a message.
      const words = body.pass === true ? '' : messageBody(body.body)
      task.done = true
      return words ? { messageId: world.sayInGroup(task.group, task.seat, words).id } : {}
    },

    'POST /v1/social/reply-tasks/:id/release': ({ me, ids, body }) => {
      const task = openTask(me, ids[0])
      // Without a lease the phone says that it will not take this task.
      if (body.leaseToken === null && !isLeased(task)) task.done = true
      else requireLease(task, body.leaseToken)
      // Ends the lease at once. A task given back with its token is not done, so it goes on offer
      // again while it is recent enough.
      if (task.lease) task.lease.until = 0
      return {}
    },

    'POST /v1/social/reply-tasks/publish': ({ me, body }) => {
      // Speaks without any task. sayInGroup looks for a seat under the caller's own user id, so
      // another person's character cannot be used.
      const speaker = { person: me, characterId: textField(body.characterId, 128) }
      return { messageId: world.sayInGroup(world.groupOf(me, body.groupId), speaker, messageBody(body.body)).id }
    },
  }
  return { tasks, routes }
}
