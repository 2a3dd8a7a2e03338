import { html } from 'lit-html'
import { messageOf } from '#src/runtime/basics/value-rules'
import { agent } from '#src/ui/agent'
import { selectElement } from '#src/ui/elements'

/** The field for those who know the device's frames. Answers its template as of now. */
export const createRawFrames = (draw: () => void) => {
  let result = { text: '', tone: '' }

  const show = (text: string, tone: '' | 'good' | 'bad') => {
    result = { text, tone }
    draw()
  }

  const send = async () => {
    const text = selectElement<HTMLInputElement>('#ble-hex')!.value.trim()
    if (!text) return show('请输入十六进制指令', 'bad')
    show('发送中...', '')
    try {
      show(`✓ ${(await agent().getToyController().sendRawHex(text)).message}`, 'good')
    } catch (error) {
      show(`✗ ${messageOf(error)}`, 'bad')
    }
  }

  return () => html`
    <details>
      <summary class="section">高级控制（十六进制指令）</summary>
      <p class="help">字节会原样写入 0x9002 特征，不受上限约束。这个系列常用的指令是 A0 98 02 [强度] [强度]，“A0 98 02 1E 1E”就是强度 30。</p>
      <div class="toy-hex">
        <input class="input figures" id="ble-hex" aria-label="十六进制指令" placeholder="例如: A0 98 02 1E 1E"
          autocomplete="off" autocapitalize="characters" spellcheck="false" />
        <button class="button quiet" @click=${send}>发送</button>
      </div>
      <p class="told" id="ble-hex-result" role="status" data-tone=${result.tone}>${result.text}</p>
    </details>
  `
}
