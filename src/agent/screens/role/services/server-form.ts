import { isHttps } from '#src/presence/server/server-rules'
import { bareAddress } from '#src/runtime/basics/text-rules'
import type { Settings } from '#src/runtime/types'
import { agent } from '#src/ui/agent'
import { selectElement, writeAttribute, writeText } from '#src/ui/elements'
import { isIos, isNativeApp } from '#src/ui/web-view/platform'
import { createServerPushForm, type ServerPushForm } from './server-push-form'

type Servers = Pick<Settings, 'continuousRuntime'> & ReturnType<ServerPushForm['read']>

export interface ServerForm {
  fill(settings: Settings): void
  read(): Servers
  /** False when a server is switched on that cannot be used; its section then says why. */
  check(): boolean
  apply: ServerPushForm['apply']
}

const input = (id: string) => selectElement<HTMLInputElement>(`#cfg-${id}`)!
const section = (id: string) => selectElement<HTMLDetailsElement>(`#cfg-${id}`)!
const text = (id: string): string => input(id).value.trim()

/** A token never travels over an open line. */
const isUsable = (url: string, token: string): boolean => isHttps(url) && token !== ''

const refuse = (id: string, why: string): false => {
  section(id).open = true
  writeText(`cfg-${id}-status`, why)
  selectElement(`#cfg-${id}-status`)!.scrollIntoView({ block: 'nearest' })
  return false
}

const runtimeStatus = (): string => {
  const failure = agent().continuousRuntimeFailure()
  return `已启用：凭证仅保存在此设备。${failure && `\n上次连接未完成：${failure}。事件留在本机，稍后重试。`}`
}

/** The part of the role's form about servers of one's own. They belong to this device, not to the role. */
export const createServerForm = (): ServerForm => {
  const hasRuntime = !isNativeApp()
  const hasPush = !isIos()
  const pushForm = createServerPushForm()
  writeAttribute(section('continuous'), 'hidden', hasRuntime ? null : '')
  writeAttribute(section('server-push'), 'hidden', hasPush ? null : '')

  const read = (): Servers => ({
    continuousRuntime: {
      enabled: input('continuous-enabled').checked,
      url: bareAddress(text('continuous-url')),
      runtimeId: text('continuous-runtime-id') || 'default',
      token: text('continuous-token'),
    },
    ...pushForm.read(),
  })

  return {
    read,
    apply: pushForm.apply,

    fill(settings) {
      const { continuousRuntime: runtime, serverPush } = settings
      section('continuous').open = input('continuous-enabled').checked = runtime.enabled
      input('continuous-url').value = runtime.url
      input('continuous-runtime-id').value = runtime.runtimeId
      input('continuous-token').value = runtime.token
      writeText('cfg-continuous-status', runtime.enabled ? runtimeStatus() : '')
      section('server-push').open = serverPush.enabled
      pushForm.fill(settings)
    },

    // What a platform does not show cannot be put right there, so it stops no save.
    check() {
      const { continuousRuntime: runtime, serverPush: push } = read()
      for (const id of ['continuous', 'server-push']) writeText(`cfg-${id}-status`, '')
      if (hasRuntime && runtime.enabled && !isUsable(runtime.url, runtime.token))
        return refuse('continuous', '启用前请填写 HTTPS 运行时地址和设备令牌。')
      if (hasPush && push.enabled && !isUsable(push.baseUrl, push.token))
        return refuse('server-push', '启用前请填写 HTTPS 服务地址和用户令牌。')
      return true
    },
  }
}
