import { html } from 'lit-html'
import { parseJson } from '#src/runtime/basics/loose-json-rules'
import { messageOf, numberOf, recordOf, shortText, textOf } from '#src/runtime/basics/value-rules'
import { dialogs } from '#src/ui/overlays/dialog'
import { showPassingOverlay } from '#src/ui/overlays/passing-overlay'
import { showToast } from '#src/ui/overlays/toast'
import { phone } from '#src/ui/phone'
import { localStore } from '#src/ui/stored/local-store'
import {
  manifestUrlFor,
  NO_UPDATE_SITE,
  resolveApkUrl,
  SOURCE_KEY,
  WEB_UPDATE_SITE,
} from '../../updates/manifest-rules'
import './updater.css'

const SOURCE_QUESTION = WEB_UPDATE_SITE
  ? '新的网站首页或 version.json 地址（留空则恢复官方更新站）：'
  : `${NO_UPDATE_SITE}，可以填一个网站首页或 version.json 地址：`

/** Empty also when the question is closed. */
const askForSource = (inUse: string): Promise<string> =>
  new Promise((resolve) => {
    let answer = ''
    const agree = (event: Event) => {
      event.preventDefault()
      answer = (event.currentTarget as HTMLElement).querySelector('input')!.value.trim()
      close()
    }
    const dialog = html`
      <div class="dialog" role="dialog" aria-modal="true" aria-label="更新源地址">
        <form class="panel updater" novalidate @submit=${agree}>
          <label class="field">
            <span class="label">${SOURCE_QUESTION}</span>
            <input class="input" type="url" autocapitalize="off" spellcheck="false" placeholder="https://" value=${inUse} />
          </label>
          <div class="actions">
            <button class="button quiet" type="button" data-close>取消</button>
            <button class="button">确定</button>
          </div>
        </form>
      </div>
    `
    const close = showPassingOverlay(dialog, () => resolve(answer))
  })

const offerDownload = async (source: string, current: string): Promise<void> => {
  const address = manifestUrlFor(source)
  const response = await phone()
    .fetch(address.href, { cache: 'no-store' })
    .catch(() => {
      throw new Error('网络错误')
    })
  if (!response.ok) throw new Error(`HTTP ${response.status}`)
  const manifest = parseJson(await response.text())
  if (manifest === undefined) throw new Error('更新站未返回版本清单，可能需要登录或地址不正确')
  const { versionCode, versionName, version, notes, apkUrl } = recordOf(manifest)
  // The page has no build number: any published app is newer.
  if (numberOf(versionCode) <= 0) return showToast(`已是最新版（v${current}）`)

  const name = textOf(versionName) || textOf(version) || '未知版本'
  const news = shortText(notes, 300)
  const question = [`发现新版本 v${name}（当前 v${current}）。`, news && `更新内容：${news}`, '现在去下载吗？']
  if (!(await dialogs.confirm(question.filter(Boolean).join('\n\n')))) return
  if (apkUrl) window.open(resolveApkUrl(apkUrl, address), '_blank', 'noopener,noreferrer')
  else showToast('version.json 里没有 apkUrl 下载地址')
}

/** Whether there is one now. */
const changeSource = async (inUse: string): Promise<boolean> => {
  const typed = await askForSource(inUse)
  if (typed) localStore.setItem(SOURCE_KEY, typed)
  else localStore.removeItem(SOURCE_KEY)
  return Boolean(typed)
}

export const checkOnWeb = async (current: string): Promise<void> => {
  const source = localStore.getItem(SOURCE_KEY) || WEB_UPDATE_SITE
  if (!source) return (await changeSource('')) ? checkOnWeb(current) : undefined
  showToast('正在检查更新…')
  try {
    await offerDownload(source, current)
  } catch (error) {
    if (!(await dialogs.confirm(`检查更新失败：${messageOf(error) || '网络错误'}\n\n要重新填写更新源地址吗？`))) return
    await changeSource(source)
  }
}
