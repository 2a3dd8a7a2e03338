/*
 * Puts the controls for arranging the home on the page and ties together dragging, the library and
 * the settings of a widget. All of them change a draft that the host keeps, which `done` commits
 * and `cancel` drops. A single click hook decides what a tap on the home means: first whether it
 * is only the end of a drag, then whether an edit is open, and last whether it fell on an empty
 * photo. The host's events let go of a drag and of the way back when an edit ends.
 */
import { html } from 'lit-html'
import { layOnTop } from '#src/ui/back'
import { drawOnce, writeClass } from '#src/ui/elements'
import { homeIsShown } from '#src/ui/home-shown'
import { icon } from '#src/ui/icons/icon'
import { ask } from '#src/ui/overlays/dialog'
import { lookOf } from '../../history-rules'
import { defaultLayout, removeWidget } from '../../layout-rules'
import type { WidgetGroup } from '../../types'
import { WIDGET_KINDS } from '../../widget-rules'
import type { WidgetEditor } from '../host/host-types'
import type { WidgetHost } from '../host/widget-host'
import { startDragging } from './drag'
import { createLibrary } from './library'
import { createSettings } from './settings'
import { createSheet } from './sheet'
import './editor.css'

const MOST_TOAST_MS = 6000

/** Those pictures lie in the same storage as the layouts. */
const NO_ROOM = '存储空间不足，没能保存。还原通话、群聊或朋友圈的背景图可以腾出空间'

const GIVE_UP = {
  title: '首页还没保存，放弃本次修改？',
  note: '这次编辑里的改动会全部丢掉。',
  yes: '放弃',
  no: '继续编辑',
  danger: true,
}

/** A toast that stays longer the more it says, under the bar of the edit. */
const createToast = () => {
  const toast = Object.assign(document.createElement('p'), { className: 'toast ew-toast' })
  toast.setAttribute('role', 'status')
  let hiding: ReturnType<typeof setTimeout> | undefined
  return (text: string) => {
    // Added on first use. Reading `offsetHeight` makes the browser lay out the toast without
    // `show`, so that a transition has a state to start from.
    if (!toast.isConnected) {
      document.body.append(toast)
      void toast.offsetHeight
    }
    toast.textContent = text
    writeClass(toast, 'show', true)
    // The timer of the previous toast would otherwise hide this one too early.
    clearTimeout(hiding)
    // 60 ms for each character on top of 2200: ten characters stay for 2800 ms, and from 64
    // characters on the limit of 6000 applies.
    hiding = setTimeout(() => writeClass(toast, 'show', false), Math.min(MOST_TOAST_MS, 2200 + 60 * text.length))
  }
}

/** Lets the user lay out the home by hand. All changes go to a draft, until 完成. */
export const createWidgetEditor = (host: WidgetHost): WidgetEditor => {
  const { page, grid } = host
  const toast = createToast()
  const sheet = createSheet()
  const drag = startDragging(host)

  /** Shows where the new widget is, until the next change. */
  const showAdded = (id: string) => {
    const cell = grid.querySelector(`:scope > [data-wid="${id}"]`)
    cell?.scrollIntoView({ block: 'nearest', behavior: 'smooth' })
    host.select(id)
  }

  const openLibrary = createLibrary({ host, sheet, toast, added: showAdded })
  const openSettings = createSettings({ host, sheet, toast })

  /** One removed widget is what 取消 is said to bring back; whatever else was arranged would go with it. */
  const losesMore = () => {
    const saved = host.saved()
    // The layouts that may be dropped without asking. For three saved widgets these are four: the
    // saved layout, and the three that lack one widget of it.
    const expected = [saved, ...saved.items.map(({ id }) => removeWidget(saved, id))]
    return !expected.map(lookOf).includes(lookOf(host.current()))
  }

  // Runs from the button, and also when the user goes back during an edit, because `onEditing`
  // hands it to `layOnTop`. If the user decides to go on, the sheet and the draft stay as they
  // are.
  const cancel = async () => {
    if (losesMore() && !(await ask(GIVE_UP))) return
    sheet.close()
    host.cancel()
    toast('已取消，首页恢复成编辑前的样子')
  }

  const done = () => {
    sheet.close()
    // Everything depends on the answer of `commit`: the user reads that the home is saved only if
    // it says so.
    toast(host.commit() ? '首页已保存' : NO_ROOM)
  }

  const reset = async () => {
    // The defaults only go into the draft, so `cancel` can still discard them and `done` has to
    // confirm them.
    const isSure = await ask({
      title: '恢复默认布局？',
      note: '当前主题的首页会换回默认的几个组件，点「完成」后才生效。聊天、日记等内容不会受影响。',
      yes: '恢复',
      no: '取消',
      danger: true,
    })
    // As the user's own layout, newer defaults will not take its place.
    if (isSure && host.setDraft({ ...defaultLayout(host.scope(), Date.now()), source: 'user' }))
      toast('已恢复默认，点「完成」保存')
  }

  const remove = (id: string) => {
    // Looked up before the removal, because the toast needs the type. An id that the draft does
    // not hold is ignored.
    const widget = host.current().items.find((one) => one.id === id)
    if (!widget) return
    host.setDraft(removeWidget(host.current(), id))
    toast(`已移除「${WIDGET_KINDS[widget.type].label}」，点「取消」可以恢复`)
  }

  const bar = html`
    <div class="ew-editbar">
      <button class="button quiet slim" data-edit="cancel" @click=${cancel}>取消</button><b>编辑首页</b
      ><button class="button slim" data-edit="done" @click=${done}>完成</button>
    </div>
  `
  const foot = html`
    <footer class="ew-editfoot">
      <button class="button quiet slim" data-edit="reset" @click=${reset}>恢复本主题默认布局</button>
      <p class="small">只影响当前主题的首页，不会删除聊天、日记等内容。</p>
    </footer>
  `
  // The arrow function keeps the click event from reaching `beginEdit` as its optional widget id.
  const pen = html`<button class="ew-pen reach" aria-label="编辑首页" @click=${() => host.beginEdit()}>${icon('pen')}</button>`
  page.prepend(drawOnce(bar))
  grid.after(drawOnce(foot))
  page.querySelector('.page-head h1')!.append(drawOnce(pen))

  // Answers true for a click that was used up here, and false for one that is none of the editor's
  // business.
  host.setClickHook((event) => {
    const target = event.target as Element
    const cell = target.closest<HTMLElement>('.ew-cell')
    const id = cell?.dataset.wid ?? ''
    // Has to come first: the click that follows a long press or a drop would otherwise open the
    // settings of the widget just moved. Asking also clears the guard, so one drag swallows one
    // click at most.
    if (drag.swallowsClick()) {
      event.preventDefault()
      return true
    }
    if (host.isEditing()) {
      event.preventDefault()
      const action = target.closest<HTMLElement>('[data-edit]')?.dataset.edit
      // A tap that names neither of these two actions is meant for the widget itself and opens its
      // settings.
      if (action === 'library') openLibrary()
      else if (action === 'remove') remove(id)
      else openSettings(id)
      return true
    }
    // Outside an edit only a photo widget without a picture is taken over: the tap begins an edit
    // and goes straight to the settings, where a picture can be chosen. When `beginEdit` refuses,
    // the click goes its usual way.
    const isEmptyPhoto = cell?.querySelector('.ew-photo:not(.ew-media)')
    if (!isEmptyPhoto || !host.beginEdit(id)) return false
    openSettings(id)
    return true
  })

  /** A notification may lead to a chat: the way back from there does not end the edit. */
  const isInSight = () => homeIsShown() && page.classList.contains('active')

  let leaveTop: (() => void) | undefined
  // The layer of an earlier call is removed before a new one is laid, so `cancel` is never
  // registered twice. An edit that ends in the middle of a drag also puts the widget down.
  host.onEditing((isOpen) => {
    if (!isOpen) drag.letGo()
    leaveTop?.()
    leaveTop = isOpen ? layOnTop(cancel, isInSight) : undefined
  })
  host.onThemeLeave((_themeId, reason) => {
    if (reason !== 'edit') return
    sheet.close()
    toast('主题已切换，刚才的首页修改没有保存')
  })

  return {
    open: () => void host.beginEdit(),
    openLibrary: (group) => openLibrary(group as WidgetGroup | undefined),
    openSettings,
    toast,
  }
}
