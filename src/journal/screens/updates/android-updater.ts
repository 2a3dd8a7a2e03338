import { html, nothing, render } from 'lit-html'
import { cutText } from '#src/runtime/basics/text-rules'
import { messageOf, textOf } from '#src/runtime/basics/value-rules'
import { selectElement } from '#src/ui/elements'
import { icon } from '#src/ui/icons/icon'
import { isOverlayShown } from '#src/ui/overlays/overlays'
import { showPassingOverlay } from '#src/ui/overlays/passing-overlay'
import { phone } from '#src/ui/phone'
import { localStore } from '#src/ui/stored/local-store'
import {
  ANDROID_UPDATE_SOURCE,
  DISMISSED_KEY,
  manifestUrlFor,
  NO_UPDATE_SITE,
  SOURCE_KEY,
  type UpdateManifest,
  updateSource,
} from '../../updates/manifest-rules'
import { CHECK_FAILED, checkAndroidUpdate, installedVersion } from './android-check'
import './updater.css'

const DIALOG = 'vemo-android-update'

interface View {
  current: string
  status: string
  notes: string
  checking: boolean
  newer?: UpdateManifest
}

const openDownload = (url: string): Promise<unknown> => {
  const { VemoAppLauncher } = phone().plugins
  return VemoAppLauncher.openDownload({ url }).catch(() => VemoAppLauncher.openUrl({ url }))
}

const verdictOf = ({ versionCode, versionName }: UpdateManifest, build: number): string => {
  if (versionCode > build) return `发现新版本 v${versionName}`
  return versionCode === build ? '已是当前发布版本' : '你安装的版本比下载站更新，暂不需要更新'
}

/** Settles after the dialog's first check. The system installs what is downloaded, and only when the user says so. */
export const showAndroidUpdater = async (): Promise<void> => {
  if (isOverlayShown(DIALOG)) return
  let source = updateSource(localStore.getItem(SOURCE_KEY))
  const beganWithoutSource = !source
  let view: View = { current: '', status: '', notes: '', checking: false }
  let latestCheck = 0

  const close = showPassingOverlay(
    html`<div class="dialog" id=${DIALOG} role="dialog" aria-modal="true" aria-label="Vemo 更新"><div class="panel updater"></div></div>`,
    () => latestCheck++,
  )
  const panel = selectElement(`#${DIALOG} > .panel`)!
  const field = () => panel.querySelector('input')!

  const check = async () => {
    const number = ++latestCheck
    const showIfLatest = (changes: Partial<View>) => number === latestCheck && show(changes)
    show({ status: '正在检查更新…', notes: '', newer: undefined, checking: true })
    try {
      const { version, build } = await installedVersion(phone())
      showIfLatest({ current: `当前版本 v${version}（${build}）` })
      if (!source) throw new Error(`${NO_UPDATE_SITE}，可以在下面填一个。`)
      const manifest = await checkAndroidUpdate(phone(), source)
      const newer = manifest.versionCode > build ? manifest : undefined
      showIfLatest({ status: verdictOf(manifest, build), notes: cutText(textOf(manifest.notes), 4000), newer })
    } catch (error) {
      showIfLatest({ status: messageOf(error) || CHECK_FAILED })
    }
    showIfLatest({ checking: false })
  }

  const orTell = (act: () => unknown) => () => {
    try {
      act()
    } catch (error) {
      show({ status: messageOf(error) })
    }
  }
  const openOutside = (url: string) =>
    openDownload(url).catch(() => show({ status: '无法打开浏览器，请稍后重试或复制更新站地址。' }))
  const openSite = orTell(() => openOutside(new URL('.', manifestUrlFor(source)).href))
  const skip = orTell(() => {
    localStore.setItem(DISMISSED_KEY, String(view.newer?.versionCode))
    close()
  })
  const saveSource = orTell(() => {
    const typed = field().value.trim()
    if (!typed && !ANDROID_UPDATE_SOURCE) return resetSource()
    manifestUrlFor(typed)
    localStore.setItem(SOURCE_KEY, typed)
    source = typed
    void check()
  })
  const resetSource = () => {
    localStore.removeItem(SOURCE_KEY)
    source = ANDROID_UPDATE_SOURCE
    field().value = source
    void check()
  }

  const offer = ({ apkUrl }: UpdateManifest) => html`
    <button class="button wide" @click=${() => openOutside(apkUrl)}>下载新版本</button>
    <button class="button wide plain" @click=${skip}>跳过这个版本</button>
  `

  const show = (changes: Partial<View>): void => {
    view = { ...view, ...changes }
    render(
      html`
        <header class="updater-head">
          <p class="title">Vemo 更新</p>
          <button class="icon-button" data-close aria-label="关闭">${icon('close')}</button>
        </header>
        <p class="small figures">${view.current}</p>
        <p class="updater-status" role="status" aria-live="polite">${view.status}</p>
        <p class="updater-notes note">${view.notes}</p>
        ${view.newer ? offer(view.newer) : nothing}
        ${
          source
            ? html`
                <div class="actions">
                  <button class="button quiet" ?disabled=${view.checking} @click=${check}>重新检查</button>
                  <button class="button quiet" @click=${openSite}>打开下载站</button>
                </div>
              `
            : nothing
        }
        <details ?open=${beganWithoutSource}>
          <summary class="note reach">更新网站设置</summary>
          <label class="field">
            <span class="label">网站首页或 version.json 地址</span>
            <input class="input" type="url" autocapitalize="off" spellcheck="false" placeholder="https://" value=${source} />
          </label>
          <div class="actions">
            <button class="button quiet" @click=${saveSource}>保存并检查</button>
            ${
              ANDROID_UPDATE_SOURCE
                ? html`<button class="button quiet" @click=${resetSource}>恢复官方更新站</button>`
                : nothing
            }
          </div>
        </details>
      `,
      panel,
    )
  }

  await check()
}
