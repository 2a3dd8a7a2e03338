import type { ProviderConfig } from '#src/runtime/types'

const MODEL_CONTEXT_WINDOWS: [RegExp, number][] = [
  [/gemini/i, 1_000_000],
  [/kimi-k2|k2-thinking|moonshot-v1-(128|256)/i, 256_000],
  [/kimi|moonshot/i, 128_000],
  [/claude/i, 200_000],
  [/gpt-4|gpt-5|o4-mini|o3/i, 128_000],
  [/deepseek-reasoner|deepseek-r1/i, 128_000],
  [/deepseek/i, 64_000],
  [/qwen|千问|glm|doubao|豆包/i, 128_000],
]

/** How much the model reads at once. One that nobody knows is sent everything, until it refuses. */
export const contextWindowFor = ({ contextWindow, model }: Pick<ProviderConfig, 'contextWindow' | 'model'>): number =>
  contextWindow || (MODEL_CONTEXT_WINDOWS.find(([name]) => name.test(model))?.[1] ?? Infinity)

/** What a role remembers for good never takes more. */
export const mostForMemory = (provider: Parameters<typeof contextWindowFor>[0]): number =>
  contextWindowFor(provider) / 2
