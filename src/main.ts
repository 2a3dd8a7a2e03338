import { createRuntime } from './app/create-runtime'
import { createMorvikAgent } from './app/morvik-agent'
import type { Phone } from './platform/phone'

const rt = createRuntime({} as Phone)
window.MorvikAgent = createMorvikAgent(rt)
