import { html, render } from 'lit-html'
import { selectElement, writeClass } from '#src/ui/elements'
import { phone } from '#src/ui/phone'
import { localStore, storeIfRoom } from '#src/ui/stored/local-store'
import { isAndroid } from '#src/ui/web-view/platform'
import { reducedEffectsActive } from '#src/ui/web-view/render'
import { type FxMode, SCENES, type Scene } from './particles'
import '../look-rows.css'
import './ambient-effects.css'

export interface AmbientEffects {
  setFxMode(mode: FxMode | null): void
  /** Its switch, in 外观. */
  drawFxToggle(): void
}

const SWITCH = 'tarsk_fx'
const MOST_ANDROID_PIXELS = 2_097_152
/** After a stalled frame nothing jumps. */
const LONGEST_STEP = 0.05

const canvasScale = (): number => {
  const ratio = Math.min(window.devicePixelRatio || 1, 2)
  return isAndroid() ? Math.min(ratio, Math.sqrt(MOST_ANDROID_PIXELS / Math.max(1, innerWidth * innerHeight))) : ratio
}

/** Snow and stars behind the home and the chat. */
export const createAmbientEffects = (): AmbientEffects => {
  const canvas = Object.assign(document.createElement('canvas'), { id: 'fx' })
  canvas.setAttribute('aria-hidden', 'true')
  document.body.prepend(canvas)
  const fxContext = canvas.getContext('2d')
  let fxEnabled = localStore.getItem(SWITCH) !== 'off' && !matchMedia('(prefers-reduced-motion: reduce)').matches
  let fxMode: FxMode | null = null
  let scene: Scene | undefined
  let fxFrame = 0

  const resizeFxCanvas = (width: number, height: number) => {
    if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height })
  }

  const stopFx = () => {
    cancelAnimationFrame(fxFrame)
    fxContext?.clearRect(0, 0, innerWidth, innerHeight)
  }

  const startFx = (pen: CanvasRenderingContext2D, draw: Scene) => {
    const [width, height, scale] = [innerWidth, innerHeight, canvasScale()]
    resizeFxCanvas(Math.round(width * scale), Math.round(height * scale))
    pen.setTransform(scale, 0, 0, scale, 0, 0)
    let last = performance.now()
    const drawFxFrame = (time: number) => {
      fxFrame = requestAnimationFrame(drawFxFrame)
      pen.clearRect(0, 0, width, height)
      draw(pen, time, Math.min(Math.max(0, time - last) / 1000, LONGEST_STEP))
      last = time
    }
    fxFrame = requestAnimationFrame(drawFxFrame)
  }

  const follow = () => {
    stopFx()
    const on = !!scene && !!fxContext && fxEnabled && !reducedEffectsActive()
    writeClass(document.body, 'fx-on', on)
    if (!on) resizeFxCanvas(1, 1)
    else if (!document.hidden) startFx(fxContext!, scene!)
  }

  const seedFxParticles = () => {
    scene = fxMode ? SCENES[fxMode](innerWidth, innerHeight) : undefined
    follow()
  }

  const flip = () => {
    fxEnabled = !fxEnabled
    storeIfRoom(SWITCH, fxEnabled ? 'on' : 'off')
    drawFxToggle()
    follow()
  }

  const drawFxToggle = () =>
    render(
      html`
        <div class="look-row">
          <span class="text">飘雪与星光<span class="small">在雪境白和暮星夜里</span></span>
          <button class="chip ${fxEnabled ? 'on' : ''}" id="fx-toggle" @click=${flip}>动效:${fxEnabled ? '开' : '关'}</button>
        </div>`,
      selectElement('#look-chat-options')!,
    )

  window.addEventListener('resize', seedFxParticles)
  phone().events.on('vemo-android-effects-changed', follow)
  document.addEventListener('visibilitychange', follow)

  return {
    drawFxToggle,
    setFxMode(mode) {
      fxMode = mode
      seedFxParticles()
    },
  }
}
