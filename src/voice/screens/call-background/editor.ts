import { html, render } from 'lit-html'
import { clamp, numberOf } from '#src/runtime/basics/value-rules'
import { agent } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import { onFileChosen } from '#src/ui/controls/files'
import { setSlider } from '#src/ui/controls/slider'
import { selectElement, writeAttribute, writeClass, writeStyle, writeText } from '#src/ui/elements'
import { addMarkup } from '#src/ui/late-screen'
import { hideOverlay, isOverlayShown, showOverlay } from '#src/ui/overlays/overlays'
import { showToast } from '#src/ui/overlays/toast'
import { homeAvatarHtml } from '#src/ui/pictures/avatar'
import { isAndroid } from '#src/ui/web-view/platform'
import {
  CALL_GRADIENT,
  type CallBackgroundStyle,
  normalizeCallBgStyle,
  storedPictureSize,
} from '../../call-background/call-background-rules'
import { openPicture, releasePicture, renderCallBgImage } from './chosen-picture'
import markup from './editor.html?raw'
import { applyCallBackground, backgroundCss, chatBackground, createPainter } from './painter'
import { pictureOf, storeBackground, storedStyleFor } from './stored-background'
import './editor.css'

const OVERLAY = 'ov-call-bg'
const SLIDERS = [
  ['blur', 'call-bg-blur'],
  ['dim', 'call-bg-dimming'],
] as const

const field = (id: string) => selectElement<HTMLInputElement>(`#${id}`)!

const sampleCallHtml = (name: string, avatar: string) => html`
  <p class="call-bg-kind">语音通话</p>
  ${homeAvatarHtml(avatar, name)}
  <b class="voice cut">${name}</b>
  <time class="voice figures">05:28</time>
  <p class="call-bg-state">对方正在说话</p>
`

/** Nothing is stored, and the call keeps its background, until the draft is saved. */
export const createCallBgEditor = (): (() => void) => {
  addMarkup(markup)
  const preview = selectElement('#call-bg-preview')!
  const presets = [...document.querySelectorAll<HTMLElement>('#call-bg-presets button')]
  const picker = field('call-bg-pick-file')
  const paint = createPainter(selectElement('#call-bg-preview-layer')!, selectElement('#call-bg-preview-dim')!, 0.24)
  let roleId = ''
  let draft = normalizeCallBgStyle(null)
  let storedPicture = ''
  let chosen: HTMLImageElement | undefined
  let lastFile: File | undefined

  const picture = () => chosen?.src ?? storedPicture

  const renderCallBgPreview = (change: Partial<CallBackgroundStyle> = {}) => {
    Object.assign(draft, change)
    paint(draft, picture())
    writeClass(preview, 'movable', draft.mode === 'custom')
    for (const preset of presets) writeAttribute(preset, 'aria-pressed', String(preset.dataset.mode === draft.mode))
    for (const [name, id] of SLIDERS) {
      setSlider(field(id), draft[name])
      writeText(`${id}-value`, `${draft[name]}%`)
    }
  }

  const drawThumbnails = () =>
    [chatBackground(), CALL_GRADIENT, picture()].forEach((background, at) => {
      const thumbnail = presets[at]!.querySelector('i')!
      writeStyle(thumbnail, 'background', backgroundCss(background))
      writeClass(thumbnail, 'filled', background !== '')
    })

  const showDraft = () => {
    storedPicture = (draft.perCharacter ? '' : pictureOf()) || pictureOf(roleId) || pictureOf()
    drawThumbnails()
    renderCallBgPreview()
  }

  const dropChosen = () => {
    releasePicture(chosen)
    chosen = lastFile = undefined
  }

  const onCallBgFile = async (file: File) => {
    lastFile = file
    const opened = await openPicture(file)
    if (file !== lastFile || !isOverlayShown(OVERLAY)) return releasePicture(opened)
    dropChosen()
    chosen = opened
    drawThumbnails()
    renderCallBgPreview({ mode: 'custom', px: 0.5, py: 0.5 })
  }

  /** Empty when the stored one stays. Other roles do not find the one that was this role's own. */
  const pictureToStore = () => {
    if (draft.mode !== 'custom') return ''
    if (!chosen) return draft.perCharacter ? '' : storedPicture
    const frame = storedPictureSize({ width: innerWidth, height: innerHeight }, devicePixelRatio)
    return renderCallBgImage(chosen, frame, draft.px, draft.py)
  }

  const saveCallBackground = () => {
    storeBackground(roleId, draft, pictureToStore())
    applyCallBackground(roleId)
    showToast('通话背景已保存')
    hideOverlay(OVERLAY)
  }

  let grip: { x: number; y: number; px: number; py: number } | undefined
  preview.addEventListener('pointerdown', ({ pointerId, clientX: x, clientY: y }) => {
    if (draft.mode !== 'custom') return
    grip = { x, y, px: draft.px, py: draft.py }
    preview.setPointerCapture(pointerId)
  })
  preview.addEventListener('pointermove', ({ clientX, clientY }) => {
    if (!grip) return
    renderCallBgPreview({
      px: clamp(grip.px - (clientX - grip.x) / Math.max(1, preview.clientWidth), 0, 1),
      py: clamp(grip.py - (clientY - grip.y) / Math.max(1, preview.clientHeight), 0, 1),
    })
  })
  preview.addEventListener('lostpointercapture', () => {
    grip = undefined
  })

  for (const preset of presets) {
    preset.addEventListener('click', () => {
      renderCallBgPreview({ mode: preset.dataset.mode as CallBackgroundStyle['mode'] })
      if (draft.mode === 'custom' && !picture()) picker.click()
    })
  }
  for (const [name, id] of SLIDERS) {
    field(id).addEventListener('input', () => renderCallBgPreview({ [name]: numberOf(field(id).value) }))
  }
  const ownSwitch = field('call-bg-own')
  ownSwitch.addEventListener('change', () => {
    draft.perCharacter = ownSwitch.checked
    showDraft()
  })
  field('call-bg-pick').addEventListener('click', () => picker.click())
  field('call-bg-save').addEventListener('click', () => attempt(saveCallBackground, '图片处理失败'))
  onFileChosen(picker, (file) => attempt(() => onCallBgFile(file), '图片读取失败'))

  return () => {
    const { activeProfileId, character } = agent().getSettings()
    roleId = activeProfileId
    draft = normalizeCallBgStyle(storedStyleFor(roleId), isAndroid() ? 40 : 0)
    ownSwitch.checked = draft.perCharacter
    render(sampleCallHtml(character.name.trim() || '未命名', character.avatar), preview)
    showDraft()
    showOverlay(OVERLAY, { hidden: dropChosen })
  }
}
