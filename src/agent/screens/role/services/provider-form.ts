import { html, render } from 'lit-html'
import { roleName } from '#src/runtime/role/role-rules'
import type { ProviderConfig, RoleProfile } from '#src/runtime/types'
import { agent } from '#src/ui/agent'
import { selectGiven } from '#src/ui/controls/given-text'
import { selectElement, writeAttribute, writeText } from '#src/ui/elements'
import { phone } from '#src/ui/phone'
import { isSameHost, serviceAddress } from '../../../address-rules'
import { adviceFor, adviceInBrowser } from '../../../model/model-advice-rules'
import type { ModelError } from '../../../model/model-error-rules'
import { cleanKey, withDeepSeek } from '../../../model/provider-rules'
import { providerPreset } from './provider-presets'

export type ProviderFields = Omit<ProviderConfig, 'contextWindow'>

export interface ProviderForm {
  fill(provider: ProviderFields): void
  read(): ProviderFields
  /** The fields were brought back as they stood when the page ended. */
  suitRestored(): void
}

const RETIRING = /^deepseek-(?:chat|reasoner)$/i
const RETIRING_NOTE = '（该旧模型名将于 7 月 24 日停用，建议改为 deepseek-v4-flash）'

const THINKING_NOTES: Record<string, string> = {
  anthropic: '打开后，模型会先深入思考，过程收在回复上方，点开能看。',
  openrouter: '打开后，会请 OpenRouter 给出推理，收在回复上方，点开能看。',
}
const THINKING_NOTE = '打开后，服务另外送来的推理收在回复上方，点开能看；关上就不显示。'

const whatToDo = (error: ModelError): string =>
  (phone().platform === 'web' && adviceInBrowser(error)) || adviceFor(error)

/** The part of the role's form that names its model service. */
export const createProviderForm = (): ProviderForm => {
  const find = <Part extends HTMLElement>(id: string) => selectElement<Part>(`#${id}`)!
  const type = find<HTMLSelectElement>('cfg-provider-type')
  const baseUrl = find<HTMLInputElement>('cfg-base-url')
  const apiKey = find<HTMLInputElement>('cfg-api-key')
  const model = find<HTMLInputElement>('cfg-model')
  const thinking = find<HTMLInputElement>('cfg-thinking-toggle')
  const modelList = find<HTMLSelectElement>('cfg-model-list')

  const service = [type, baseUrl, apiKey]
  const show = (id: string, shown: boolean) => writeAttribute(find(id), 'hidden', shown ? null : '')

  /** Whoever picks a known service needs neither its address nor a search for its keys. */
  const showHelp = (addressWanted = false) => {
    const { baseUrl: usual, keyPage } = providerPreset(type.value)
    const withAddress = addressWanted || type.value === 'openai-compatible' || baseUrl.value !== usual
    show('cfg-address', withAddress)
    show('cfg-address-help', !withAddress && Boolean(usual))
    show('cfg-key-help', Boolean(keyPage))
    writeText('cfg-thinking-help', THINKING_NOTES[type.value] ?? THINKING_NOTE)
    writeText('cfg-key-page', `到 ${type.selectedOptions[0]?.text} 申请`)
    writeAttribute(find('cfg-key-page'), 'href', keyPage ?? null)
  }

  const offerModels = (names: string[]) => {
    show('cfg-model-list', names.length > 0)
    const options = names.map((name) => html`<option value=${name}>${name}</option>`)
    render(names.length ? html`<option value="">— 选一个模型 —</option>${options}` : '', modelList)
  }

  const forgetAnswers = () => {
    writeText('provider-status', '')
    writeText('cfg-models-status', '')
    offerModels([])
  }

  /** What the form was filled with. This key belongs to that address; one that was typed since, to any. */
  let stored = { baseUrl: '', apiKey: '' }
  let withheld = false

  const withholdKey = () => {
    const isTyped = apiKey.value !== stored.apiKey
    if (isTyped || !stored.baseUrl || isSameHost(baseUrl.value, stored.baseUrl)) return
    apiKey.value = ''
    withheld = true
  }

  const giveKeyBack = () => {
    if (!withheld || apiKey.value || !isSameHost(baseUrl.value, stored.baseUrl)) return
    apiKey.value = stored.apiKey
    withheld = false
  }

  const fill = (provider: ProviderFields) => {
    type.value = provider.type
    // A type that is not in the list is a plain compatible one.
    if (type.value !== provider.type) type.value = 'openai-compatible'
    baseUrl.value = provider.baseUrl
    apiKey.value = provider.apiKey
    model.value = provider.model
    thinking.checked = provider.thinkingEnabled
    showHelp()
  }

  const fillStored = (provider: ProviderFields) => {
    stored = provider
    withheld = false
    fill(provider)
    forgetAnswers()
  }

  const readProviderForm = () => {
    giveKeyBack()
    const fields = withDeepSeek({
      type: type.value,
      baseUrl: serviceAddress(baseUrl.value),
      apiKey: cleanKey(apiKey.value),
      model: model.value.trim(),
      thinkingEnabled: thinking.checked,
    })
    fill(fields)
    return fields
  }

  /** An answer must not hide behind the save button. */
  const tell = (id: 'provider-status' | 'cfg-models-status', text: string) => {
    writeText(id, text.trim())
    find(id).scrollIntoView({ block: 'nearest', behavior: 'smooth' })
  }

  /** Shows what came of a question to the service, unless a field that it depends on has changed since. */
  const whenAnswered = <Answer>(
    question: Promise<Answer>,
    fields: { value: string }[],
    done: (answer: Answer) => void,
    failed: (error: Error) => void,
  ) => {
    const typed = () => JSON.stringify(fields.map(({ value }) => value))
    const asked = typed()
    const ifUnchanged =
      <Value>(show: (value: Value) => void) =>
      (value: Value) => {
        if (typed() === asked) show(value)
      }
    question.then(ifUnchanged(done), ifUnchanged(failed))
  }

  type.addEventListener('change', () => {
    const preset = providerPreset(type.value)
    baseUrl.value = preset.baseUrl
    model.value = preset.model
    withholdKey()
    giveKeyBack()
    showHelp()
  })
  for (const field of service) field.addEventListener('input', forgetAnswers)
  model.addEventListener('input', () => writeText('provider-status', ''))
  baseUrl.addEventListener('change', readProviderForm)
  model.addEventListener('change', () => {
    const before = baseUrl.value
    if (readProviderForm().baseUrl === before) return
    forgetAnswers()
    writeText('provider-status', '已识别为 DeepSeek，并自动改用官方 API 地址。')
  })
  // Nobody sees where among the dots a new key would go. WebKit drops what is selected before the finger has gone.
  apiKey.addEventListener('click', () => apiKey.select())
  selectGiven(baseUrl, () => providerPreset(type.value).baseUrl)
  selectGiven(model, () => providerPreset(type.value).model)
  find('cfg-address-change').addEventListener('click', () => {
    showHelp(true)
    baseUrl.focus()
    baseUrl.select()
  })

  find('provider-test').addEventListener('click', () => {
    const fields = readProviderForm()
    tell('provider-status', '正在测试连接…')
    whenAnswered(
      agent().testProvider(fields),
      [...service, model],
      (reply) => tell('provider-status', `✓ ${reply}${RETIRING.test(fields.model) ? RETIRING_NOTE : ''}`),
      (error) => tell('provider-status', `连接失败：${error.message}\n${whatToDo(error)}`),
    )
  })

  find('cfg-fetch-models').addEventListener('click', () => {
    const fields = readProviderForm()
    offerModels([])
    if (!fields.baseUrl) {
      showHelp(true)
      return tell('cfg-models-status', '先填 Base URL')
    }
    if (!fields.apiKey) return tell('cfg-models-status', '先填 API Key')
    tell('cfg-models-status', '正在获取…')
    whenAnswered(
      agent().listModels(fields),
      service,
      (names) => {
        offerModels(names)
        tell('cfg-models-status', `拿到 ${names.length} 个模型，选一个自动填进模型名称（也可以继续手动填）`)
      },
      (error) =>
        tell(
          'cfg-models-status',
          `获取失败：${error.message}（不是所有厂商都支持这个查询接口，手动填模型名一样能用）\n${whatToDo(error)}`,
        ),
    )
  })
  modelList.addEventListener('change', () => {
    if (!modelList.value) return
    model.value = modelList.value
    writeText('provider-status', '')
  })

  /** Services show a key only once, so that of another role is not to be fetched again. */
  let lender: RoleProfile | undefined
  const findLender = (own: ProviderFields) => {
    const isOwn = ({ apiKey, baseUrl }: ProviderFields) => apiKey === own.apiKey && isSameHost(baseUrl, own.baseUrl)
    const others = agent()
      .getProfiles()
      .filter(({ provider }) => provider.apiKey && !isOwn(provider))
    return others.sort((one, other) => other.connectedAt - one.connectedAt)[0]
  }
  find('cfg-provider-borrow').addEventListener('click', () => {
    const { provider } = lender!
    // A renewed key is all that is new: each role may have a model of its own there.
    const isRenewed = stored.apiKey && isSameHost(provider.baseUrl, baseUrl.value)
    fillStored(isRenewed ? { ...readProviderForm(), apiKey: provider.apiKey } : provider)
    show('cfg-provider-borrow', false)
  })

  return {
    fill(provider) {
      fillStored(provider)
      lender = findLender(provider)
      show('cfg-provider-intro', !provider.apiKey && !lender)
      show('cfg-provider-borrow', Boolean(lender))
      writeText('cfg-provider-borrow', `沿用「${roleName(lender)}」的模型服务`)
    },
    read: readProviderForm,
    suitRestored() {
      withholdKey()
      readProviderForm()
    },
  }
}
