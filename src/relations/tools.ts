import type { LocalTool } from '#src/agent/tools/local-tool-rules'
import type { Runtime } from '#src/runtime/runtime'
import { createBlockTools } from './affection/block-tools'
import { createScoreTools } from './affection/score-tools'
import { createViewScoresTool } from './affection/view-scores-tool'
import { createGestureTool } from './body/gesture-tool'
import { createEmotionTool } from './emotion/emotion-tool'
import { createRemarkTool } from './remark-tool'
import { createStarCardTool } from './star-map/star-card-tool'

/** The tools with which a role changes what it feels, and shows it. */
export const createRelationsTools = (rt: Runtime): LocalTool[] => [
  createRemarkTool(rt),
  createViewScoresTool(rt),
  createScoreTools(rt).user,
  createEmotionTool(rt),
  createStarCardTool(rt),
  createGestureTool(rt),
]

/** The same towards other roles. */
export const createPeerTools = (rt: Runtime): LocalTool[] => [...createBlockTools(rt), createScoreTools(rt).peer]
