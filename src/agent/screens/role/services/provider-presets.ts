import { DEEPSEEK_URL, OPENROUTER_URL } from '../../../model/provider-rules'

interface Preset {
  baseUrl: string
  model: string
  /** Where the service hands out its keys. */
  keyPage?: string
}

const PRESETS: Record<string, Preset> = {
  anthropic: {
    baseUrl: 'https://api.anthropic.com/v1',
    model: 'claude-sonnet-4-6',
    keyPage: 'https://console.anthropic.com/settings/keys',
  },
  openrouter: {
    baseUrl: OPENROUTER_URL,
    model: 'anthropic/claude-sonnet-4',
    keyPage: 'https://openrouter.ai/settings/keys',
  },
  deepseek: {
    baseUrl: DEEPSEEK_URL,
    model: 'deepseek-v4-flash',
    keyPage: 'https://platform.deepseek.com/api_keys',
  },
  gemini: {
    baseUrl: 'https://generativelanguage.googleapis.com/v1beta/openai',
    model: 'gemini-3.5-flash',
    keyPage: 'https://aistudio.google.com/apikey',
  },
  glm: {
    baseUrl: 'https://open.bigmodel.cn/api/paas/v4',
    model: 'glm-5.2',
    keyPage: 'https://open.bigmodel.cn/usercenter/apikeys',
  },
  qwen: {
    baseUrl: 'https://dashscope.aliyuncs.com/compatible-mode/v1',
    model: 'qwen-plus',
    keyPage: 'https://bailian.console.aliyun.com/?tab=model#/api-key',
  },
  kimi: {
    baseUrl: 'https://api.moonshot.cn/v1',
    model: 'kimi-k2.6',
    keyPage: 'https://platform.moonshot.cn/console/api-keys',
  },
  siliconflow: {
    baseUrl: 'https://api.siliconflow.cn/v1',
    model: 'deepseek-ai/DeepSeek-V4',
    keyPage: 'https://cloud.siliconflow.cn/account/ak',
  },
  '': { baseUrl: '', model: '' },
}

const ANY_OTHER: Preset = { baseUrl: 'https://api.openai.com/v1', model: 'gpt-5.4' }

export const providerPreset = (type: string): Preset => PRESETS[type] ?? ANY_OTHER
