import { createRuntime } from './app/create-runtime'
import { createMorvikAgent } from './app/morvik-agent'
import type { Phone } from './platform/phone'
import { startBootErrors, startBootFinish } from './shell/screens/boot-finish'
import { setBootStatus } from './ui/ready'

const rt = createRuntime({} as Phone)
window.MorvikAgent = createMorvikAgent(rt)
startBootErrors()
setBootStatus('正在整理记忆…')

startBootFinish()
