import { html } from 'lit-html'
import { createRef, ref } from 'lit-html/directives/ref.js'
import { setSlider } from '#src/ui/controls/slider'
import { writeStyle } from '#src/ui/elements'
import { showPassingOverlay } from '#src/ui/overlays/passing-overlay'
import { loadImage } from '#src/ui/pictures/sample-grid'
import { type Box, CENTRED, clampCrop, coverScale, type Fingers, gestureCrop } from '../../crop-rules'
import type { WidgetCrop } from '../../types'
import { MAX_ZOOM } from '../../widget-rules'
import type { WidgetMediaStore } from '../host/host-types'
import './cropper.css'

const MARGIN = 40
const WHEEL_STEP = 1.08

type Pictures = Pick<WidgetMediaStore, 'assetMeta' | 'assetUrl'>

const fingersOf = (points: { x: number; y: number }[]): Fingers => {
  const [first, second] = points
  if (!second) return { mid: first!, dist: 1 }
  const mid = { x: (first!.x + second.x) / 2, y: (first!.y + second.y) / 2 }
  return { mid, dist: Math.hypot(first!.x - second.x, first!.y - second.y) }
}

/** Lets the user choose the part of a picture that shows. The picture itself stays whole. Null when they go back. */
export const createCropper =
  (pictures: Pictures): WidgetMediaStore['openCropper'] =>
  async ({ assetId, crop = CENTRED, aspect, radius = 22, title = '调整图片' }) => {
    const [meta, url] = await Promise.all([pictures.assetMeta(assetId), pictures.assetUrl(assetId)])
    if (!meta || !url) throw new Error('图片读取失败')
    const picture: Box = [meta.w, meta.h]
    const shape: Box = [aspect, 1]
    let shown = clampCrop(crop, picture, shape)
    let frame = shape
    let chosen: WidgetCrop | null = null

    const [stage, image, border] = [createRef<HTMLElement>(), createRef<HTMLElement>(), createRef<HTMLElement>()]
    const slider = createRef<HTMLInputElement>()

    const draw = (next: Partial<WidgetCrop> = {}) => {
      shown = clampCrop({ ...shown, ...next }, picture, frame)
      const scale = coverScale(picture, frame) * shown.zoom
      writeStyle(image.value!, 'width', `${picture[0] * scale}px`)
      writeStyle(image.value!, 'height', `${picture[1] * scale}px`)
      writeStyle(image.value!, 'transform', `translate(${-shown.x * 100}%, ${-shown.y * 100}%)`)
      setSlider(slider.value!, shown.zoom)
    }

    const layOut = () => {
      const { clientWidth, clientHeight } = stage.value!
      const width = Math.min(clientWidth - MARGIN, (clientHeight - MARGIN) * aspect)
      frame = [width, width / aspect]
      writeStyle(border.value!, 'width', `${frame[0]}px`)
      writeStyle(border.value!, 'height', `${frame[1]}px`)
      draw()
    }

    /** Where each finger is, from the middle of the stage. */
    const points = new Map<number, { x: number; y: number }>()
    let pinched = false

    const place = (event: PointerEvent) => {
      const { left, top, width, height } = stage.value!.getBoundingClientRect()
      points.set(event.pointerId, { x: event.clientX - left - width / 2, y: event.clientY - top - height / 2 })
    }
    const firstTwo = () => fingersOf([...points.values()].slice(0, 2))

    const press = (event: PointerEvent) => {
      stage.value!.setPointerCapture(event.pointerId)
      place(event)
    }
    const move = (event: PointerEvent) => {
      if (!points.has(event.pointerId)) return
      const before = firstTwo()
      place(event)
      if (points.size > 1) pinched = true
      draw(gestureCrop(shown, picture, frame, before, firstTwo()))
    }
    const lift = (event: PointerEvent) => points.delete(event.pointerId)

    const wheel = (event: WheelEvent) => {
      event.preventDefault()
      draw({ zoom: event.deltaY < 0 ? shown.zoom * WHEEL_STEP : shown.zoom / WHEEL_STEP })
    }

    /* A trackpad's pinch comes as these events; a pinch of fingers sends them as well, and has already been heard. */
    let zoomBefore = 1
    const pinchStart = (event: Event) => {
      event.preventDefault()
      zoomBefore = shown.zoom
    }
    const pinch = (event: Event) => {
      event.preventDefault()
      if (!pinched) draw({ zoom: zoomBefore * (event as Event & { scale: number }).scale })
    }

    const choose = () => {
      const { x, y, zoom } = clampCrop(shown, picture, shape)
      chosen = { x: Number(x.toFixed(4)), y: Number(y.toFixed(4)), zoom: Number(zoom.toFixed(3)) }
    }

    try {
      await loadImage(url).catch(() => {
        throw new Error('图片读取失败')
      })
      return await new Promise((resolve) => {
        showPassingOverlay(
          html`
            <section class="overlay ew-cropper on-dark" role="dialog" aria-modal="true" aria-label=${title}
              @gesturestart=${pinchStart} @gesturechange=${pinch}>
              <header class="ew-crop-bar">
                <button class="button quiet slim" data-close>取消</button>
                <b class="cut">${title}</b>
                <button class="button slim" data-close @click=${choose}>完成</button>
              </header>
              <div class="ew-crop-stage" ${ref(stage)} @pointerdown=${press} @pointermove=${move} @pointerup=${lift}
                @pointercancel=${lift} @wheel=${wheel}>
                <img ${ref(image)} src=${url} alt="" draggable="false" />
                <div class="ew-crop-frame" ${ref(border)} style="border-radius: ${radius}px"></div>
              </div>
              <div class="ew-crop-tools">
                <span>缩放</span>
                <input type="range" class="slider" ${ref(slider)} aria-label="缩放" min="1" max=${MAX_ZOOM} step="0.01"
                  @input=${({ target }: Event) => draw({ zoom: Number((target as HTMLInputElement).value) })} />
                <button class="button quiet slim" @click=${() => draw(CENTRED)}>复位</button>
              </div>
              <p class="note">拖动移动画面，双指或滑杆缩放。只改变显示范围，原图保留，可以随时重新调整。</p>
            </section>
          `,
          () => {
            window.removeEventListener('resize', layOut)
            resolve(chosen)
          },
        )
        window.addEventListener('resize', layOut)
        layOut()
      })
    } finally {
      URL.revokeObjectURL(url)
    }
  }
