import { createHostLock } from '#src/agent/lock/host-lock'
import { createMcp } from '#src/agent/mcp/mcp-client'
import { createModels } from '#src/agent/model/model-calls'
import { createReplies } from '#src/agent/reply/replies'
import { createSummaries } from '#src/agent/summary/summaries'
import { createToolRunner } from '#src/agent/tools/tool-runner'
import { createTurns } from '#src/agent/turn/turns'
import { createWorldReflections } from '#src/life/days/reflections'
import { createProactive } from '#src/presence/unprompted/proactive'
import { createRatings } from '#src/relations/affection/ratings'
import { createGomoku } from '#src/relations/games/gomoku/gomoku'
import { createImprints } from '#src/relations/games/imprints/imprints'
import { createMemoryImport } from '#src/relations/memory/memory-import'
import { createStarMap } from '#src/relations/star-map/star-map'
import { createGroupTurns } from '#src/social/groups/group-turns'
import { createCommentRounds } from '#src/social/moments/comments/comment-rounds'
import { createRolePosts } from '#src/social/moments/role-posts'
import { createPublicPersonas } from '#src/social/privacy/public-personas'
import { createSocialCharacters } from '#src/social/server/social-characters'
import { createGroupMemory } from '#src/social/server-groups/memory/group-memory'
import { createGroupReplyWorker } from '#src/social/server-groups/replies/reply-worker'
import { createLateTools } from './late-tools'

/** What no first screen needs. In the page these come once the home stands, in a script of their own. */
export const lateServices = {
  models: createModels,
  mcp: createMcp,
  hostLock: createHostLock,
  turns: createTurns,
  replies: createReplies,
  summaries: createSummaries,
  toolRunner: createToolRunner,
  ratings: createRatings,
  imprints: createImprints,
  gomoku: createGomoku,
  memoryImport: createMemoryImport,
  starMap: createStarMap,
  proactive: createProactive,
  commentRounds: createCommentRounds,
  rolePosts: createRolePosts,
  groupTurns: createGroupTurns,
  publicPersonas: createPublicPersonas,
  socialCharacters: createSocialCharacters,
  groupMemory: createGroupMemory,
  groupReplyWorker: createGroupReplyWorker,
  worldReflections: createWorldReflections,
  lateTools: createLateTools,
}

export type LateServices = typeof lateServices
