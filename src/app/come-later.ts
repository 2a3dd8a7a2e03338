import { runChatTurn } from '#src/agent/turn/chat-turn'
import { orAborted } from '#src/runtime/basics/aborted'
import type { Runtime } from '#src/runtime/runtime'
import type { LateServices } from './late-services'
import type { Services } from './make-runtime'

/** Every operation by its name. One that answers at once cannot come later, and does not compile here. */
type Operations<Service> = {
  // biome-ignore lint/suspicious/noConfusingVoidType: it is what the operation returns
  [Name in keyof Service]: Service[Name] extends (...args: never[]) => Promise<unknown> | void ? true : never
}

const OPERATIONS: { [Name in keyof LateServices]: Operations<Services[Name]> } = {
  turns: {
    chatStream: true,
    answerChat: true,
    regenerateReply: true,
    editMessageAndResend: true,
    continueReply: true,
    switchBranch: true,
    deleteBranch: true,
    askWithRoom: true,
    runInConversationQueue: true,
  },
  replies: { finishReply: true, finishBrokenOff: true, withToolResults: true, keepVoiceMessage: true },
  summaries: { compactAndroidHistory: true, continueAndroidConversation: true },
  toolRunner: { runTool: true },
  models: {
    askModel: true,
    streamModel: true,
    streamWithDesireTag: true,
    askAsCharacter: true,
    testProvider: true,
    listModels: true,
  },
  mcp: { mcpConnect: true, testMcp: true, callMcpTool: true },
  hostLock: { runExplicitLockRequest: true, keepLockPromise: true },
  ratings: { start: true, runDueAffectionRatings: true, forceInitialAffectionRatings: true, queueContactRatings: true },
  imprints: { relationshipGameReply: true, relationshipQuestionSuggestions: true },
  starMap: { light: true, starMapCreate: true, starMapUpdate: true, starMapDelete: true, starMapPull: true },
  gomoku: { gomokuMove: true, saveGomokuGame: true },
  memoryImport: { organizeMemoryImport: true },
  proactive: { proactiveReply: true, giveWay: true, deliverRuntimeMessage: true },
  commentRounds: { queueMomentReactions: true },
  rolePosts: { postMomentAs: true, maybeAutoMoment: true, runBlockReaction: true },
  groupTurns: { groupChatSend: true, runGroupFollowUp: true },
  publicPersonas: { textOf: true, read: true, forgetRole: true },
  socialCharacters: { listFriends: true, addFriend: true, sendDm: true, requireGroup: true, speakInGroup: true },
  groupMemory: {
    groupMemoryIdentity: true,
    listGroupMemoryBindings: true,
    bindGroupMemoryCharacter: true,
    unbindGroupMemoryCharacter: true,
    openGroupMemoryScope: true,
    listGroupMemoryEntries: true,
    setGroupMemoryPolicy: true,
    getGroupTurnSettings: true,
    setGroupTurnSettings: true,
    deleteGroupMemoryEntry: true,
    pinGroupMemoryEntry: true,
    clearGroupMemoryScope: true,
    listPrivateRecallAnnotations: true,
    savePrivateRecallAnnotation: true,
    ingestServerGroupMessages: true,
  },
  groupReplyWorker: { followAccount: true, start: true, tick: true, speakInGroupChecked: true },
  worldReflections: { generateWorldTimelineReflection: true },
  lateTools: { come: true },
}

type Service = Record<string, (...args: unknown[]) => unknown>

/** What stops the call stands in its options or callbacks. */
const signalOf = (args: unknown[]) =>
  args.map((arg) => (arg as { signal?: AbortSignal } | undefined)?.signal).find(Boolean)

/**
 * These services wait until their script is there, or until the call is stopped. Afterwards a signal is their own
 * business: a reply that is stopped once all is said is kept.
 */
export const comeLater = (load: () => Promise<LateServices>): LateServices => {
  let factories: LateServices | undefined
  const loaded = async () => {
    factories ??= await load()
    return factories
  }
  const later = (name: keyof LateServices) => (rt: Runtime) => {
    let service: Service | undefined
    const made = (all: LateServices) => {
      // Whatever comes late finds them there.
      if (!service && name !== 'lateTools') void rt.lateTools.come()
      service ??= all[name](rt) as unknown as Service
      return service
    }
    const call =
      (operation: string) =>
      (...args: unknown[]) =>
        factories
          ? made(factories)[operation]!(...args)
          : orAborted(signalOf(args), loaded()).then((all) => made(all)[operation]!(...args))
    return Object.fromEntries(Object.keys(OPERATIONS[name]).map((operation) => [operation, call(operation)]))
  }
  const names = Object.keys(OPERATIONS) as (keyof LateServices)[]
  const services = Object.fromEntries(names.map((name) => [name, later(name)])) as unknown as LateServices
  return {
    ...services,
    // What a person writes or says is stored at once; only its answer waits.
    turns: (rt) => ({
      ...services.turns(rt),
      chatStream: (payload, callbacks = {}) => runChatTurn(rt, payload, callbacks),
    }),
  }
}
