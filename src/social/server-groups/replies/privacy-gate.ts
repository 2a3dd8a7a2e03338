import { isSilence } from '#src/agent/model/silence-rules'
import type { GroupMemoryPolicy } from '../memory/scope-rules'
import { buildSelfCheckPrompt, decideSelfCheck, parseSelfCheck } from './privacy-rules'

/** The one way by which a bound role's words reach a server group. In doubt the role stays silent. */

export interface Prompt {
  system: string
  user: string
}

export interface GateHooks {
  selfCheck(prompt: Prompt): Promise<string>
  rewrite(draft: string): Promise<string>
  /** The revision of the policy as it is stored now. */
  policyRevision(): Promise<number>
  publish(body: string): Promise<unknown>
}

export interface GateInput {
  draft: string
  /** Under which the draft was made. */
  policy: GroupMemoryPolicy
  publicFacts: string
  privateFragments: { text: string }[]
  allowedMemoryIds: string[]
}

type Verdict = { ok: true; draft: string; citedMemoryIds: string[] } | { ok: false; reason: string }

export type GateOutcome =
  { is: 'passed' } | { is: 'blocked'; reason: string } | { is: 'published'; recalledEntryIds: string[] }

/** The role's own model checks the draft; it may have it rewritten once. */
const runPrivacyCheck = async (hooks: GateHooks, input: GateInput): Promise<Verdict> => {
  if (!input.policy.intimacyFilterEnabled) return { ok: true, draft: input.draft, citedMemoryIds: [] }

  const judge = async (draft: string): Promise<Verdict> => {
    const answer = await hooks.selfCheck(buildSelfCheckPrompt({ ...input, draft })).catch(() => null)
    if (answer === null) return { ok: false, reason: 'check_error' }
    const check = parseSelfCheck(answer, input)
    const reason = decideSelfCheck({ ...input, draft, check })
    return reason ? { ok: false, reason } : { ok: true, draft, citedMemoryIds: check.citedMemoryIds }
  }

  const first = await judge(input.draft)
  if (first.ok || first.reason !== 'rewrite') return first
  const rewritten = await hooks.rewrite(input.draft).catch(() => '')
  return isSilence(rewritten) ? first : judge(rewritten.trim())
}

export const checkedPublish = async (hooks: GateHooks, input: GateInput): Promise<GateOutcome> => {
  if (isSilence(input.draft)) return { is: 'passed' }
  const verdict = await runPrivacyCheck(hooks, { ...input, draft: input.draft.trim() })
  if (!verdict.ok) return { is: 'blocked', reason: verdict.reason }
  // Last of all, and with the filter off too: a switch may have been turned during any of the waits.
  if ((await hooks.policyRevision()) !== input.policy.revision) return { is: 'blocked', reason: 'policy_changed' }
  await hooks.publish(verdict.draft)
  const cited = verdict.citedMemoryIds
  return { is: 'published', recalledEntryIds: cited.length ? cited : input.allowedMemoryIds }
}
