import { html, render } from 'lit-html'
import { selectElement } from '../elements'
import { phone } from '../phone'
import { switchReducedEffects } from './render'

const recoverPage = () => phone().events.emit('vemo-android-page-recover')

/** A way on after an error of the page. It stands beside the body, whatever has become of that. */
export const showRenderNotice = (): void => {
  if (selectElement('#vemo-render-notice')) return
  const notice = document.createElement('div')
  notice.id = 'vemo-render-notice'
  notice.className = 'notice'
  notice.setAttribute('role', 'alert')
  notice.dataset.theme = document.body.dataset.theme ?? ''

  const draw = (text: string) =>
    render(
      html`
        <p>${text}</p>
        <button class="button slim" @click=${recoverPage}>返回首页</button>
        <button class="button slim quiet" @click=${() => location.reload()}>重新打开页面</button>
        <button class="button slim quiet" @click=${reduceEffects}>开启兼容模式</button>
        <button class="button slim quiet" @click=${copyDiagnostics}>复制诊断</button>
        <button class="button slim quiet" @click=${() => notice.remove()}>收起提示</button>
      `,
      notice,
    )
  const reduceEffects = () => switchReducedEffects(true).then(recoverPage, () => draw('兼容模式未能保存，请稍后重试。'))
  const copyDiagnostics = () =>
    phone()
      .plugins.VemoRender.copyDiagnostics()
      .then(
        () => draw('诊断已复制，不含聊天内容或密钥。'),
        () => draw('诊断未能复制，请稍后重试。'),
      )

  draw('页面显示遇到问题，内容未被清除。可返回首页，或开启兼容模式减少特效。')
  document.documentElement.append(notice)
}
