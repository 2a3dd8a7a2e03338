import { numberOf } from '#src/runtime/basics/value-rules'
import type { TokenUsage } from '../types'
import type { WireMessage } from './openai-request-rules'

/** What an OpenAI-compatible service says about tokens and its prompt cache, under any of its names. */
export interface ReportedUsage {
  prompt_tokens?: unknown
  completion_tokens?: unknown
  cached_tokens?: unknown
  cache_write_tokens?: unknown
  prompt_cache_hit_tokens?: unknown
  prompt_cache_miss_tokens?: unknown
  prompt_tokens_details?: { cached_tokens?: unknown; cache_write_tokens?: unknown } | null
}

/** The counts of one call; null until the service reports some. */
export type UsageSoFar = TokenUsage | null

export const cacheUsage = (usage: ReportedUsage): { read: number; write: number } => {
  const details = usage.prompt_tokens_details ?? {}
  return {
    read: Math.max(
      numberOf(details.cached_tokens),
      numberOf(usage.cached_tokens),
      numberOf(usage.prompt_cache_hit_tokens),
    ),
    write: numberOf(details.cache_write_tokens ?? usage.cache_write_tokens ?? usage.prompt_cache_miss_tokens),
  }
}

const combineUsage =
  (combine: (one: number, other: number) => number) =>
  (soFar: UsageSoFar, usage?: ReportedUsage | null): UsageSoFar => {
    if (!usage || !Object.keys(usage).length) return soFar
    const { read, write } = cacheUsage(usage)
    return {
      tin: combine(soFar?.tin ?? 0, numberOf(usage.prompt_tokens)),
      tout: combine(soFar?.tout ?? 0, numberOf(usage.completion_tokens)),
      cacheRead: combine(soFar?.cacheRead ?? 0, read),
      cacheWrite: combine(soFar?.cacheWrite ?? 0, write),
    }
  }

/** For whole replies: each round reports its own tokens. */
export const addUsage = combineUsage((one, other) => one + other)

/** For streams, whose events report growing counts. */
export const raiseUsage = combineUsage(Math.max)

const isWideCharacter = (unit: number): boolean =>
  (unit >= 0x4e00 && unit <= 0x9fff) || (unit >= 0x3040 && unit <= 0x30ff) || (unit >= 0xac00 && unit <= 0xd7af)

export const estimateUsageTokens = (text: string): number => {
  let wide = 0
  for (let at = 0; at < text.length; at++) if (isWideCharacter(text.charCodeAt(at))) wide++
  const estimate = Math.round(wide / 1.6 + (text.length - wide) / 4)
  return estimate || (text.trim() ? 1 : 0)
}

/** For services that report no usage. */
export const estimatedUsage = (messages: WireMessage[], reply: string): TokenUsage => {
  const sent = messages.map(({ content }) => {
    if (typeof content === 'string') return content
    return content ? JSON.stringify(content) : ''
  })
  return {
    tin: estimateUsageTokens(sent.join('\n')),
    tout: estimateUsageTokens(reply),
    cacheRead: 0,
    cacheWrite: 0,
    estimated: true,
  }
}
