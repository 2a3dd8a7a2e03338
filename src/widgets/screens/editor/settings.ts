/*
 * Shows the sheet for one widget, with its preview, size, binding and picture. A control writes a
 * new draft through the host, and `openSettings` then draws the whole sheet again from that draft.
 * Work on a picture takes longer and runs inside `withPicture`, which locks the picture buttons
 * meanwhile. Since the user can go on in that time, such work finds the widget again by its id,
 * and `redraw` touches the sheet only while that widget is still selected.
 */
import { html, nothing } from 'lit-html'
import { takeChosenFile } from '#src/ui/controls/files'
import { CENTRED } from '../../crop-rules'
import { chatChoices } from '../../data-rules'
import { widgetPixelSize } from '../../grid-rules'
import { bindWidget, removeWidget, resizeWidget, setWidgetMedia } from '../../layout-rules'
import type { EarWidget, EarWidgetLayout, WidgetBind, WidgetMedia } from '../../types'
import { WIDGET_KINDS, WIDGET_SIZES } from '../../widget-rules'
import type { EarWidgetHost } from '../host/host-types'
import { previewHtml } from './preview'
import type { WidgetSheet } from './sheet'
import { sheetHead, sizeField } from './sheet-parts'

interface SettingsOptions {
  host: EarWidgetHost
  sheet: WidgetSheet
  toast(text: string): void
}

const AUTOMATIC = { conversationId: '自动：最新的一段', anniversaryId: '自动：最近的一个' }

/** How one widget looks, what it shows, and its picture. */
export const createSettings = ({ host, sheet, toast }: SettingsOptions) => {
  /** A picture is being read or cropped. One at a time: a large one takes a while. */
  let isBusy = false

  // Searches the present draft on each call: a widget object kept over an await may be out of date
  // or no longer on the home.
  const find = (id: string) => host.current().items.find((widget) => widget.id === id)

  /** What the widget can be bound to. */
  const choicesOf = ({ type }: EarWidget): { id: string; name: string }[] =>
    type === 'recent-chat'
      ? chatChoices(host.cache['recent-chat']?.entries ?? [], Date.now())
      : (host.cache.anniversary?.items ?? []).map(({ id, title }) => ({ id, name: title }))

  // For work that ends late. By then the user may have closed the sheet or turned to another
  // widget, and these settings must not push themselves in front.
  const redraw = (id: string) => {
    if (sheet.isOpen() && host.selected() === id) openSettings(id)
  }

  // A refused draft leaves the sheet as it is.
  const change = (id: string, next: EarWidgetLayout) => {
    if (host.setDraft(next)) openSettings(id)
  }

  const bindField = (widget: EarWidget) => {
    const key = WIDGET_KINDS[widget.type].bind
    if (!key) return nothing
    const choices = choicesOf(widget)
    // A binding to something that is no longer among the choices gives undefined here, and the
    // automatic choice is then shown as the active one. The binding in the draft is not touched by
    // that.
    const bound = choices.find(({ id }) => id === widget.bind[key])?.id
    const choice = (name: string, bind: WidgetBind, isOn: boolean) => html`
      <button class="chip ${isOn ? 'on' : ''}" role="radio" aria-checked=${isOn}
        @click=${() => change(widget.id, bindWidget(host.current(), widget.id, bind))}><span class="cut">${name}</span></button>
    `
    return html`
      <div class="field">
        <span class="label">显示哪一个</span>
        <div class="ew-choices" role="radiogroup" aria-label="显示哪一个">
          ${choice(AUTOMATIC[key], {}, !bound)}${choices.map(({ id, name }) => choice(name, { [key]: id }, id === bound))}
        </div>
        ${choices.length ? nothing : html`<p class="help">还没有可选的内容，先显示自动的那一个。</p>`}
      </div>
    `
  }

  /** False when the user goes back, or the edit has ended meanwhile. */
  const cropFor = async (id: string, media: WidgetMedia): Promise<boolean> => {
    const widget = find(id)
    if (!widget || !host.isEditing()) return false
    // The crop has to have the shape of the widget: one of 300 by 150 pixels asks for an aspect of
    // 2. After a change of size, that shape may be another.
    const [width, height] = widgetPixelSize(host.metrics(), widget)
    const title = `${WIDGET_KINDS[widget.type].label} · ${WIDGET_SIZES[widget.size].label}`
    const crop = await host.media.openCropper({ ...media, aspect: width / height, title })
    // Everything is checked again after the cropper. No crop means that the user went back, and no
    // widget that it was removed meanwhile; both leave the draft alone. The picture is set on the
    // draft as it is now, not as it was before the wait.
    return !!crop && !!find(id) && host.setDraft(setWidgetMedia(host.current(), id, { ...media, crop }))
  }

  const withPicture = async (id: string, work: () => Promise<unknown>) => {
    // Set before the first redraw, which shows the buttons as disabled. The `finally` below frees
    // them again after a failure too; otherwise no picture could be chosen any more.
    isBusy = true
    redraw(id)
    try {
      await work()
    } catch (error) {
      toast((error as Error).message || '图片读取失败')
    } finally {
      isBusy = false
      redraw(id)
    }
  }

  const choosePicture = (id: string, file: File) =>
    withPicture(id, async () => {
      // A failed import throws before there is anything to release, and `withPicture` shows the
      // message.
      const { assetId } = await host.media.importImage(file)
      try {
        if (!(await cropFor(id, { assetId, crop: CENTRED }))) toast('没有换图')
      } finally {
        // Runs on every way out, also when the crop was called off or failed. After a success the
        // draft already refers to the picture at this point.
        host.media.release([assetId])
      }
    })

  const pictureField = ({ id, type, media }: EarWidget) => {
    if (!WIDGET_KINDS[type].media) return nothing
    const isPhoto = type === 'photo'
    // The file input is found as the next sibling of the button, so no element may come between
    // the two in the template below.
    const openPicker = ({ currentTarget }: Event) =>
      ((currentTarget as Element).nextElementSibling as HTMLInputElement).click()
    const take = ({ target }: Event) => takeChosenFile(target as HTMLInputElement, (file) => choosePicture(id, file))
    return html`
      <div class="field">
        <span class="label">${isPhoto ? '照片' : '背景图片'}</span>
        <div class="ew-choices">
          <button class="chip" ?disabled=${isBusy} @click=${openPicker}
            >${isBusy ? '正在读取…' : media ? '更换图片' : '选择图片'}</button
          ><input type="file" accept="image/*" hidden @change=${take} />${
            media
              ? html`
                <button class="chip" ?disabled=${isBusy} @click=${() => withPicture(id, () => cropFor(id, media))}
                  >重新裁剪</button
                ><button class="chip" ?disabled=${isBusy} @click=${() => change(id, setWidgetMedia(host.current(), id, null))}>移除图片</button>
              `
              : nothing
          }
        </div>
        <p class="help">${isPhoto ? '只保存在本机。' : '只改变外观，点击仍然进入原来的功能；移除后恢复主题默认样式。'}</p>
      </div>
    `
  }

  const remove = ({ id, type }: EarWidget) => {
    // Closed before the draft changes, so that the sheet does not stand open for a widget that is
    // gone.
    sheet.close()
    host.setDraft(removeWidget(host.current(), id))
    toast(`已移除「${WIDGET_KINDS[type].label}」，点「取消」可以恢复`)
  }

  /** The preview gets its picture when that has been rendered. */
  const awaitPicture = async (widget: EarWidget) => {
    // This ends a circle: `redraw` leads through `openSettings` back to here, and stops once
    // `mediaUrl` has the rendered picture. A rendering that yields no address causes no redraw, so
    // it is not tried over and over.
    if (!widget.media || host.mediaUrl(widget)) return
    const url = await host.media.renderUrl(widget.media, ...widgetPixelSize(host.metrics(), widget))
    if (url) redraw(widget.id)
  }

  const openSettings = (id: string): void => {
    const widget = find(id)
    if (!widget) return
    // `redraw` compares with this selection to tell whose settings are shown. Drawing the same
    // widget again does not select it a second time.
    if (host.selected() !== id) host.select(id)
    const { label, description, sizes } = WIDGET_KINDS[widget.type]
    sheet.show(
      label,
      html`
        ${sheetHead(label, description)}${previewHtml(host, widget)}
        ${sizeField(sizes, widget.size, (size) => change(id, resizeWidget(host.current(), id, size)))}
        ${bindField(widget)}${pictureField(widget)}
        <button class="button danger wide" @click=${() => remove(widget)}>从首页移除</button>
        <p class="help">移除组件不会删除聊天、日记等内容。</p>
      `,
      () => host.select(''),
    )
    // Not awaited: the sheet is there at once, and the picture follows when it is ready.
    void awaitPicture(widget)
  }

  return openSettings
}
