import { cutText, oneLine } from '#src/runtime/basics/text-rules'
import type { RoleProfile } from '#src/runtime/types'

/**
 * Every row of the system prompt, in the order in which a model reads it. The sections go from what hardly ever
 * changes to what changes with every turn, so that services can cache the beginning.
 */
export const PROMPT_ORDER = {
  stable: [
    'persona',
    'roleName',
    'userName',
    'minorRule',
    'locationRule',
    'lookRules',
    'homeDesignRules',
    'affectionRule',
    'emotionRule',
    'starMapRule',
    'ratingsRule',
    'userScoresRule',
    'memoryRule',
    'languageRule',
    'abilities',
    'honestyRule',
    'actionRule',
    'timeRule',
    'styleRule',
  ],
  semiStable: ['ownLife', 'nameForUser', 'nameForRole', 'lookImages', 'userContext', 'memory'],
  live: [
    'town',
    'freePlans',
    'homeState',
    'affection',
    'emotion',
    'desire',
    'desireTag',
    'starMap',
    'ratings',
    'moods',
    'chatSpark',
    'anniversaries',
    'appointments',
    'imprints',
    'games',
    'groupChats',
    'moments',
    'transfers',
    'phoneChats',
    'heartTraces',
    'phoneRecords',
    'pinnedNotes',
    'period',
    'body',
  ],
} as const

export type PromptRowName = (typeof PROMPT_ORDER)[keyof typeof PROMPT_ORDER][number]

export interface PromptContext {
  role: RoleProfile
  /** Empty while the user has told no name. */
  userName: string
  localDate: string
  /** The names of the tools that the call offers; missing for a call without tools. */
  toolNames?: string[]
  desireTag: boolean
  ownChat: boolean
  ofChild: boolean
  memoryTokens?: number
  /** The messages whose place the reply takes. */
  replacedIds?: ReadonlySet<string>
}

/** One row of the prompt: its text, or an empty one when there is nothing to say. */
export type PromptRow = (context: PromptContext) => string

export type PromptRows = Partial<Record<PromptRowName, PromptRow>>

/** A text from elsewhere in one short line. */
export const shortLine = (text: string | undefined, length: number): string => cutText(oneLine(text ?? ''), length)

/** A line below a heading or an item. */
export const itemLine = (text: string): string => `    · ${text}`
