import { html, render } from 'lit-html'
import { agent } from '#src/ui/agent'
import { saveSwitch } from '#src/ui/controls/switch'
import { selectElement } from '#src/ui/elements'
import { DEFAULT_BACKEND_URL, isPaired } from '../../ios/backend-rules'
import './ios-push.css'
import { checkBackend, disableBackend, enableBackend, storedBackend, testBackend } from './ios-push-steps'

const input = (name: string) => selectElement<HTMLInputElement>(`#ios-push-${name}`)!

/** The section "后台消息推送" of the iPhone's settings. Answers what to do at every opening. */
export const createIosPushSection = (): (() => void) => {
  let busy = false

  const run = async (step: () => Promise<string>, meanwhile = '') => {
    if (busy) return
    busy = true
    draw(meanwhile)
    const outcome = await step()
    busy = false
    draw(outcome)
    selectElement('#ios-push-status')?.scrollIntoView({ block: 'nearest' })
  }

  const enable = () => {
    const form = { address: input('endpoint').value, code: input('code').value, calls: input('calls').checked }
    return enableBackend(form, { tell: draw, codeUsed: () => (input('code').value = '') })
  }

  // Whoever forbids calls expects it to hold at once.
  const saveCalls = saveSwitch({
    isOn: () => storedBackend().calls === true,
    async save(calls) {
      await agent().saveSettings({ offlinePush: { ...storedBackend(), calls } })
      if (agent().offlinePushConfigured()) void run(checkBackend)
    },
  })

  const draw = (status: string) =>
    render(
      html`
        <p class="help">连上你自己的后台，App 关着时 TA 也能写来。默认每 4 到 8 小时判断一次，23:00 到 8:00 不打扰。</p>
        <label class="field">
          <span class="label">服务地址</span>
          <input class="input" type="url" id="ios-push-endpoint" placeholder="私人后台服务地址" autocomplete="off" autocapitalize="off" spellcheck="false" />
        </label>
        <label class="field">
          <span class="label">激活码</span>
          <input class="input" type="password" id="ios-push-code" placeholder="一次性激活码（已激活可留空）" autocomplete="off" />
        </label>
        <label class="choice">
          <span class="text">允许主动系统来电</span>
          <input type="checkbox" class="switch" role="switch" id="ios-push-calls" ?disabled=${busy} @change=${saveCalls} />
        </label>
        <p class="help">为了离线生成，每个角色的人设、最近 20 条文字消息和模型凭据会同步到你自己的服务。心痕在锁屏上只显示一句提示。每个角色每天最多判断 10 次，每 24 小时最多来电一次。</p>
        <div class="actions">
          <button class="button" id="ios-push-enable" ?disabled=${busy} @click=${() => run(enable)}>启用私人后台</button>
          <button class="button quiet" id="ios-push-disable" ?disabled=${busy || !isPaired(storedBackend())} @click=${() => run(disableBackend, '正在停用…')}>停用私人后台</button>
        </div>
        <div class="actions">
          <button class="button quiet" id="ios-push-test-message" ?disabled=${busy} @click=${() => run(() => testBackend('message'), '正在排期…')}>15秒后通知测试</button>
          <button class="button quiet" id="ios-push-test-call" ?disabled=${busy} @click=${() => run(() => testBackend('call'), '正在排期…')}>15秒后来电测试</button>
        </div>
        <p class="told" id="ios-push-status" role="status">${status}</p>
      `,
      selectElement('#ios-push-section')!,
    )

  return () => {
    if (busy) return
    draw('')
    const { endpoint, calls } = storedBackend()
    input('endpoint').value =
      endpoint || agent().getSettings().pushEndpoint || input('endpoint').value || DEFAULT_BACKEND_URL
    input('calls').checked = calls === true
    if (agent().offlinePushConfigured()) void checkBackend().then((status) => busy || draw(status))
  }
}
