import { createDesireTagFilter, parseDesireTag, stripDesireTags } from '#src/relations/desire/desire-tag-rules'
import { MINOR_RULE } from '#src/relations/minors/minor-rules'
import { AGE_QUESTION, CARD_QUESTION } from '#src/relations/minors/own-words-rules'
import { orAborted, throwIfAborted } from '#src/runtime/basics/aborted'
import { isRecord, listOf, recordOf, textOf } from '#src/runtime/basics/value-rules'
import { isAgeAwaited } from '#src/runtime/role/own-words'
import type { Runtime } from '#src/runtime/runtime'
import type { ProviderConfig, RoleProfile } from '#src/runtime/types'
import { beginWithUser } from '../history/history-window-rules'
import { type CallMessage, EMPTY_REPLY, type ListedTool, type ModelCallOptions, type ModelReply } from '../types'
import { anthropicHeaders } from '../wire/anthropic-rules'
import { endpoint } from '../wire/openai-request-rules'
import { anthropicChat, startAnthropicCall } from './clients/anthropic-client'
import { ANSWER_LIMIT_MS, readAnswer, withTimeLimit } from './clients/model-http'
import type { ModelRequest } from './clients/model-request'
import { openAiChat, startOpenAiCall, streamOpenAiChat } from './clients/openai-client'
import { modelKey } from './context-windows'
import { endIfHungUp, isPageFailure, isPassingFailure, modelError, unreachable } from './model-error-rules'
import { normalizeProvider } from './provider-rules'

export interface CharacterCallOptions
  extends Pick<ModelCallOptions, 'signal' | 'timeLimitMs' | 'participantIds' | 'browserTransport'> {
  image?: string
  allowedToolNames?: string[]
}

/**
 * Every model call of the app goes through these. They add the rule for minors; no caller has to.
 *
 * One question may take several requests, for these reasons. Each may come up again within those below it:
 * - the model refuses the form of the usual request, or a picture in it (`wire/refusal-rules.ts`)
 * - its thoughts have left no room for the reply (`sendWithRoom`)
 * - its refusal may be about the tools, and the call goes on without them (`refusedRound`)
 * - it has called tools, or has streamed nothing (`runRounds`)
 * - it has called tools, and said nothing (`owesWords`)
 * - it claims a deed without a tool (`mayStand`)
 * - the page's network stands in the way, and the phone's own may not
 * - the service is busy (`RETRY_WAITS`)
 * - the service finds what a role is asked too long (`turn/ask-with-room.ts`)
 */
export interface Models {
  /** One answer, with the tool loop. A busy service is asked once more, where tools are offered. */
  askModel(
    system: string,
    messages: CallMessage[],
    sessionKey?: string,
    options?: ModelCallOptions,
  ): Promise<ModelReply>
  streamModel(
    system: string,
    messages: CallMessage[],
    sessionKey?: string,
    options?: ModelCallOptions,
  ): Promise<ModelReply>
  /** `streamModel`; on Android the reply's hidden desire tag is taken out of its text. */
  streamWithDesireTag(
    system: string,
    messages: CallMessage[],
    sessionKey?: string,
    options?: ModelCallOptions,
  ): Promise<ModelReply>
  /** One user text sent as that role, with its own model service and, if named, its tools. Waits three minutes by default. */
  askAsCharacter(
    role: RoleProfile,
    system: string,
    text: string,
    sessionKey: string,
    options?: CharacterCallOptions,
  ): Promise<ModelReply>
  testProvider(fields?: Partial<ProviderConfig>): Promise<string>
  listModels(provider: Pick<ProviderConfig, 'type' | 'baseUrl' | 'apiKey'>): Promise<string[]>
}

/** Milliseconds before a busy service is asked again. */
const RETRY_WAITS = [1500, 4000, 8000] as const
const LIST_LIMIT_MS = 30_000

/** Without one the key would go to the page's own host. */
const requireAddress = ({ baseUrl }: Pick<ProviderConfig, 'baseUrl'>): void => {
  if (!/^https?:/i.test(baseUrl.trim())) throw modelError('请先在「角色与模型」中填写服务地址')
}

const checkProvider = (provider: ProviderConfig, onAndroid: boolean): void => {
  if (onAndroid && !provider.type) throw modelError('请先在「角色与模型」中选择接入服务')
  if (!provider.apiKey) throw modelError('请先在「角色与模型」中填写 API Key')
  if (!provider.model) throw modelError('请先填写模型名称')
  requireAddress(provider)
}

/** An aborted call fails with the abort, whatever it came to before it noticed. */
const untilAborted = async (signal: AbortSignal | undefined, call: () => Promise<ModelReply>): Promise<ModelReply> => {
  try {
    throwIfAborted(signal)
    return await call()
  } finally {
    throwIfAborted(signal)
  }
}

export const createModels = (rt: Runtime): Models => {
  const onAndroid = () => rt.phone.platform === 'android'
  const providerOf = (roleId: string): ProviderConfig => (rt.roles.findRole(roleId) ?? rt.records.settings()).provider

  const habits = new Map<string, Pick<ModelRequest, 'rewordings' | 'thinkingHabit'>>()
  const habitsOf = (provider: ProviderConfig) => {
    const key = modelKey(provider)
    if (!habits.has(key)) habits.set(key, { rewordings: new Set(), thinkingHabit: {} })
    return habits.get(key)!
  }

  /** The chat prompt has the rule already, in the part that services cache. A question after an age has no answer in it. */
  const withMinorRule = (system: string, roleIds: string[]): string =>
    ![MINOR_RULE, AGE_QUESTION, CARD_QUESTION].some((part) => system.includes(part)) &&
    (isAgeAwaited(rt) || roleIds.some((id) => rt.roles.isWithMinor(id)))
      ? `${system}\n\n${MINOR_RULE}`
      : system

  const prepare = async (
    system: string,
    messages: CallMessage[],
    sessionKey: string,
    options: ModelCallOptions,
    toolsWanted: boolean,
  ): Promise<ModelRequest> => {
    const { enabledToolNames, disabledToolNames, requiredToolName = '', conversationId = sessionKey } = options
    const { roleId = rt.roles.activeRoleId(), ownChat, participantIds, ofChild, replacedIds, toAnswer } = options
    const context = { roleId, conversationId, ownChat, participantIds, ofChild, replacedIds, toAnswer }
    const provider = normalizeProvider(options.provider ?? providerOf(roleId), rt.phone.platform)
    checkProvider(provider, onAndroid())

    const isOffered = ({ name }: ListedTool) =>
      (!enabledToolNames || enabledToolNames.includes(name)) && !disabledToolNames?.includes(name)
    const tools = toolsWanted ? (await rt.toolList.listAllTools(context)).filter(isOffered) : []
    const required = tools.some(({ name }) => name === requiredToolName) ? requiredToolName : ''
    const withRule = (prompt: string) => withMinorRule(prompt, [roleId, ...(participantIds ?? [])])
    return {
      provider,
      name: rt.roles.profileName(roleId),
      system: withRule(system),
      systemWithoutTools: () => withRule(options.systemWithoutTools?.() ?? system),
      messages: beginWithUser(await rt.chatMedia.inlineLastImage(messages)),
      tools,
      forcedTool: required || (options.enforceExplicitTool ? rt.toolList.forcedToolChoice(messages, tools) : ''),
      sessionKey,
      context,
      executions: options.toolExecutions ?? [],
      ...habitsOf(provider),
      checksClaims: onAndroid() && toolsWanted && !options.actedBefore,
      http: options.browserTransport ? rt.phone.pageFetch : rt.phone.fetch,
      onDelta: options.onDelta,
      onWhole: options.onWhole,
      onToolRan: options.onToolRan,
      onThinking: options.onThinking,
      signal: options.signal,
    }
  }

  const startWhole = (request: ModelRequest) => {
    if (request.provider.type === 'anthropic') {
      const call = startAnthropicCall(rt, request)
      return { call, goOn: () => anthropicChat(rt, call) }
    }
    const call = startOpenAiCall(rt, request)
    return { call, goOn: () => openAiChat(rt, call) }
  }

  const pause = (ms: number, signal?: AbortSignal) =>
    orAborted(signal, new Promise<void>((resolve) => rt.phone.clock.after(ms, resolve)))

  /** Begins anew after a passing failure; once a tool has run, only the failed request is repeated. */
  const withRetries = async <Call>(
    { executions, signal }: ModelRequest,
    start: () => Call,
    goOn: (call: Call) => Promise<ModelReply>,
  ): Promise<ModelReply> => {
    let call = start()
    for (const wait of RETRY_WAITS) {
      try {
        return await goOn(call)
      } catch (error) {
        if (!isPassingFailure(error)) throw error
      }
      await pause(wait, signal)
      if (!executions.length) call = start()
    }
    return goOn(call)
  }

  const streamOpenAi = (request: ModelRequest): Promise<ModelReply> => {
    let pageFails = false
    return withRetries(
      request,
      () => startOpenAiCall(rt, request),
      async (call) => {
        try {
          if (!pageFails) return await streamOpenAiChat(rt, call)
        } catch (error) {
          if (rt.phone.platform === 'web' || !isPageFailure(error)) throw error
          pageFails = true
        }
        return openAiChat(rt, call)
      },
    )
  }

  /** Services that have answered the page. If it fails there, the request got lost: a second one would be paid twice. */
  const openToPage = new Set<string>()

  const askWhole: Models['askModel'] = (system, messages, sessionKey = '', options = {}) =>
    untilAborted(options.signal, async () => {
      const request = await prepare(system, messages, sessionKey, options, options.tools !== false)
      const { call, goOn: send } = startWhole(request)
      const goOn = () =>
        send().catch(async (error) => {
          if (call.round || !call.tools.length || !isPassingFailure(error)) throw error
          await pause(RETRY_WAITS[0], options.signal)
          return send()
        })
      if (!options.browserTransport) return goOn()
      const { baseUrl } = request.provider
      try {
        const reply = await goOn()
        openToPage.add(baseUrl)
        return reply
      } catch (error) {
        if (rt.phone.platform === 'web' || openToPage.has(baseUrl) || !isPageFailure(error)) throw error
        call.http = rt.phone.fetch
        return goOn()
      }
    })

  const isSystemCall = ({ nativeSystemCall }: ModelCallOptions) => nativeSystemCall && rt.phone.platform === 'ios'

  const models: Models = {
    async askModel(system, messages, sessionKey, options = {}) {
      const { timeLimitMs: ms, signal } = options
      if (!ms) return askWhole(system, messages, sessionKey, options)
      throwIfAborted(signal)
      return withTimeLimit(rt.phone.clock, { ms, signal }, (own) =>
        askWhole(system, messages, sessionKey, { ...options, signal: own }),
      )
    },

    streamModel: (system, messages, sessionKey = '', options = {}) =>
      untilAborted(options.signal, async () => {
        if (isSystemCall(options)) {
          const provider = options.provider ?? providerOf(options.roleId ?? rt.roles.activeRoleId())
          const silent = { ...options, provider: { ...provider, thinkingEnabled: false } }
          return models.askModel(system, messages, sessionKey, silent)
        }
        const request = await prepare(system, messages, sessionKey, options, true)
        if (request.provider.type !== 'anthropic') return streamOpenAi(request)
        return withRetries(
          request,
          () => startWhole(request),
          ({ goOn }) => goOn(),
        )
      }).finally(() => isSystemCall(options) && endIfHungUp(options.signal)),

    async streamWithDesireTag(system, messages, sessionKey, options = {}) {
      if (!onAndroid()) return models.streamModel(system, messages, sessionKey, options)
      const withoutTag = createDesireTagFilter()
      const reply = await models.streamModel(system, messages, sessionKey, {
        ...options,
        onDelta(piece, fullText) {
          const shown = withoutTag(piece, fullText)
          // Without a piece, words were taken back.
          if (shown.piece || !piece) options.onDelta?.(piece && shown.piece, shown.fullText)
        },
      })
      return {
        ...reply,
        text: stripDesireTags(reply.text).trim() || EMPTY_REPLY,
        desireTag: parseDesireTag(reply.text),
      }
    },

    askAsCharacter(role, system, text, sessionKey, options = {}) {
      const { image, allowedToolNames = [], timeLimitMs = ANSWER_LIMIT_MS, ...passedOn } = options
      return models.askModel(system, [{ role: 'user', content: text, ...(image && { image }) }], sessionKey, {
        roleId: role.id,
        provider: role.provider,
        timeLimitMs,
        ...passedOn,
        ...(allowedToolNames.length ? { enabledToolNames: allowedToolNames } : { tools: false }),
      })
    },

    async testProvider(fields) {
      const provider = { ...providerOf(rt.roles.activeRoleId()), ...fields }
      const messages: CallMessage[] = [{ role: 'user', content: '测试连接' }]
      const system = '请只回复“连接成功”。不要调用工具。'
      const options = { provider, tools: false as const }
      return (await models.askModel(system, messages, 'vemo-provider-test', options)).text
    },

    async listModels(provider) {
      requireAddress(provider)
      const headers: Record<string, string> =
        provider.type === 'anthropic' ? anthropicHeaders(provider) : { Authorization: `Bearer ${provider.apiKey}` }
      const late = () => modelError('等了 30 秒还没有回答，请稍后再试')
      const { ok, status, body } = await withTimeLimit(rt.phone.clock, { ms: LIST_LIMIT_MS, late }, (signal) =>
        rt.phone.fetch(endpoint(provider, '/models'), { headers, signal }).then(readAnswer, (error) => {
          throw unreachable(error)
        }),
      )
      if (!ok) throw modelError(`HTTP ${status}`, { status })
      const { data, models: listed } = recordOf(body)
      const names = listOf([data, listed, body].find(Array.isArray))
        .map((model) => textOf(isRecord(model) ? model.id || model.name || model.model : model))
        .filter(Boolean)
      if (!names.length) throw modelError('没有解析到可用模型')
      return names
    },
  }
  return models
}
