import { html, render } from 'lit-html'
import { selectElement } from '#src/ui/elements'
import { phone } from '#src/ui/phone'

const webView = (): string =>
  (/Chrome\/[\d.]+/.exec(navigator.userAgent) ?? /Version\/[\d.]+/.exec(navigator.userAgent))?.[0] ?? 'WebView未知'

/** A way on when a role's page has failed. It names the error's kind, never what it says. */
export const showRoleProblem = (message: string, error: Error): void => {
  const panel = selectElement('#android-role-problem') ?? document.createElement('div')
  panel.id = 'android-role-problem'
  panel.className = 'notice'
  panel.setAttribute('role', 'alert')
  const goHome = () => {
    phone().events.emit('vemo-android-role-recover')
    panel.remove()
  }
  const kind = error.name.replace(/[^a-z]/gi, '').slice(0, 40)
  render(
    html`
      <p>${message}</p>
      <p class="small">诊断：角色页面 / ${kind} / ${webView()}</p>
      <div class="actions">
        <button class="button slim quiet" @click=${goHome}>返回首页</button>
        <button class="button slim" @click=${() => panel.remove()}>返回编辑</button>
      </div>
    `,
    panel,
  )
  document.body.append(panel)
}
