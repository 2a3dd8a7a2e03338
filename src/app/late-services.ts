import { createHostLock } from '#src/agent/lock/host-lock'
import { createMcp } from '#src/agent/mcp/mcp-client'
import { createModels } from '#src/agent/model/model-calls'
import { createProactive } from '#src/presence/unprompted/proactive'
import { createRatings } from '#src/relations/affection/ratings'
import { createImprints } from '#src/relations/games/imprints/imprints'
import { createGroupTurns } from '#src/social/groups/group-turns'
import { createCommentRounds } from '#src/social/moments/comments/comment-rounds'
import { createPublicPersonas } from '#src/social/privacy/public-personas'
import { createSocialCharacters } from '#src/social/server/social-characters'
import { createGroupReplyWorker } from '#src/social/server-groups/replies/reply-worker'
import { createLateTools } from './late-tools'

/** What no first screen needs. In the page these come once the home stands, in a script of their own. */
export const lateServices = {
  models: createModels,
  mcp: createMcp,
  hostLock: createHostLock,
  ratings: createRatings,
  imprints: createImprints,
  proactive: createProactive,
  commentRounds: createCommentRounds,
  groupTurns: createGroupTurns,
  publicPersonas: createPublicPersonas,
  socialCharacters: createSocialCharacters,
  groupReplyWorker: createGroupReplyWorker,
  lateTools: createLateTools,
}

export type LateServices = typeof lateServices
