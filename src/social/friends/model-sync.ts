import { bareAddress, djb2 } from '#src/runtime/basics/text-rules'
import { randomUuid } from '#src/runtime/basics/uuid-rules'
import { numberOf, recordOf, shortText } from '#src/runtime/basics/value-rules'
import { createSharedRun } from '#src/runtime/queue'
import type { Runtime } from '#src/runtime/runtime'
import { statusOf } from '../server/social-wire'
import type { ModelSyncRecord, ModelSyncStatus } from '../types'
import type { Session } from './session'

export interface ModelSyncOptions {
  /** Whether the user lets the server at this address have the model's key. A yes for another one does not count. */
  modelSyncConsent(serverAddress: string): Promise<boolean>
  modelSyncStore: { load(): unknown; save(record: ModelSyncRecord): void }
}

const refusalOf = (error: unknown) => recordOf(recordOf(recordOf(error).details).error)

/** Hands the active role's model service to the server, which then answers for the user's roles in groups. */
export const createModelSync = (rt: Runtime, session: Session, options: ModelSyncOptions) => {
  const report = (status: ModelSyncStatus['status'], reason = '') => {
    session.set({ modelSync: { status, reason } })
    return status === 'synced'
  }

  const put = async (config: object, expectedRevision: number) => {
    const body = { requestId: randomUuid(rt.phone), expectedRevision, config }
    return numberOf((await session.request('/v1/model-config', 'PUT', body)).revision, expectedRevision + 1)
  }

  const sync = async (): Promise<boolean> => {
    const { connection, state } = session
    if (!connection || !state.me || !session.isCurrent()) return false

    const { type, model, apiKey, ...provider } = rt.roles.activeRole()?.provider ?? rt.records.settings().provider
    const baseUrl = bareAddress(provider.baseUrl)
    if (type === 'anthropic') {
      return report('unsupported', '当前角色用的是 Anthropic 原生接口，群聊代回复只支持 OpenAI 兼容接口')
    }
    if (!type || !baseUrl || !model || !apiKey) {
      return report('unsupported', '当前角色的模型接口还没配置完整，群聊里的角色无法代回复')
    }

    const account = `${connection.baseUrl}|${state.me.userId}`
    const hash = `h${djb2(`${baseUrl}|${model}|${apiKey}`).toString(36)}`
    const stored = recordOf(options.modelSyncStore.load())
    const last = stored.account === account ? stored : {}
    if (last.hash === hash) return report('synced')

    report('pending')
    if (!(await options.modelSyncConsent(connection.baseUrl).catch(() => false))) {
      return report('declined', '你选择不同步模型接口，群里的角色不会自动回复')
    }
    try {
      const config = { provider: 'openai_compatible', baseUrl, model, apiKey }
      const revision = await put(config, numberOf(last.revision)).catch((error) => {
        const current = numberOf(refusalOf(error).currentRevision, -1)
        if (statusOf(error) !== 409 || current < 0) throw error
        return put(config, current)
      })
      options.modelSyncStore.save({ account, hash, revision })
      return report('synced')
    } catch (error) {
      const reason = shortText(refusalOf(error).message, 120)
      return report('error', reason ? `模型接口同步失败：${reason}` : '模型接口同步失败，请稍后重试')
    }
  }

  return createSharedRun(sync).run
}
