import { expect, test } from 'vitest'
import { DEEPSEEK_URL, defaultProvider, normalizeProvider } from './provider-rules'

test('what another platform presets is no configuration on Android, until it has a key', () => {
  const preset = defaultProvider('ios')
  expect(normalizeProvider(preset, 'android')).toEqual(defaultProvider('android'))
  expect(normalizeProvider({ ...preset, apiKey: 'k' }, 'android')).toEqual({ ...preset, apiKey: 'k' })
  expect(normalizeProvider(undefined, 'web')).toEqual(preset)
})

test.each([
  [{ type: '', model: 'DeepSeek-V4', baseUrl: 'https://api.openai.com/v1/' }, 'deepseek', DEEPSEEK_URL, 'DeepSeek-V4'],
  [{ type: 'deepseek', model: '', baseUrl: '' }, 'deepseek', DEEPSEEK_URL, 'deepseek-v4-flash'],
  [{ type: 'deepseek', model: 'x', baseUrl: 'https://proxy.test' }, 'deepseek', 'https://proxy.test', 'x'],
  [{ type: '', model: 'deepseeker', baseUrl: 'https://api.openai.com' }, '', 'https://api.openai.com', 'deepseeker'],
])('%o finds its service', (stored, type, baseUrl, model) => {
  expect(normalizeProvider(stored, 'android')).toMatchObject({ type, baseUrl, model })
})

test.each([' sk-\u200bab\n cd\ufeff ', '“sk-abcd”', 'API Key：sk-abcd', 'API Key： sk-ab\ncd（备用）'])(
  'the key is found in %j',
  (apiKey) => {
    expect(normalizeProvider({ apiKey }, 'web').apiKey).toBe('sk-abcd')
  },
)

test('the context window is a sane number', () => {
  const windows = [128000.7, 50_000_000, -5, 'abc', null]
  expect(windows.map((contextWindow) => normalizeProvider({ contextWindow }, 'web').contextWindow)).toEqual([
    128000, 10_000_000, 0, 0, 0,
  ])
})
