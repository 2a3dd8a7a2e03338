import { html } from 'lit-html'
import { attempt } from '#src/ui/attempt'
import { readPicture } from '#src/ui/controls/files'
import { setSlider } from '#src/ui/controls/slider'
import { showPassingOverlay } from '#src/ui/overlays/passing-overlay'
import { type Crop, centredCrop, movedTo, visibleSquare, zoomedTo } from '../../groups/crop-rules'

const loadPicture = (file: File): Promise<HTMLImageElement> =>
  new Promise((resolve, reject) => {
    if (!file.type.startsWith('image/')) throw new Error('请选择图片文件')
    const picture = Object.assign(new Image(), { alt: '', draggable: false })
    picture.onload = () => resolve(picture)
    picture.onerror = () => {
      URL.revokeObjectURL(picture.src)
      reject(new Error('图片读取失败'))
    }
    picture.src = URL.createObjectURL(file)
  })

/** Lets the user choose a square of the picture; `done` gets it as a data URL. Fails for what is no picture. */
export const openAvatarCrop = async (file: File, done: (avatar: string) => unknown): Promise<void> => {
  const picture = await loadPicture(file)
  let crop = centredCrop(picture.naturalWidth, picture.naturalHeight)
  /** The finger that holds the picture, and where in it. */
  let grip: { pointerId: number; x: number; y: number } | undefined

  const place = (next: Crop) => {
    crop = next
    picture.style.width = `${crop.width * crop.scale}px`
    picture.style.transform = `translate(${crop.x}px, ${crop.y}px)`
  }

  const grab = ({ currentTarget, pointerId, clientX, clientY }: PointerEvent) => {
    const stage = currentTarget as Element
    stage.setPointerCapture(pointerId)
    grip = { pointerId, x: clientX - crop.x, y: clientY - crop.y }
  }
  const drag = ({ pointerId, clientX, clientY }: PointerEvent) => {
    if (grip?.pointerId === pointerId) place(movedTo(crop, clientX - grip.x, clientY - grip.y))
  }
  const release = () => {
    grip = undefined
  }
  const zoom = ({ target }: Event) => {
    const slider = target as HTMLInputElement
    setSlider(slider, slider.valueAsNumber)
    place(zoomedTo(crop, slider.valueAsNumber))
  }
  const take = () =>
    attempt(async () => {
      close()
      await done(await readPicture(file, { maxSide: 320, quality: 0.85, square: visibleSquare(crop) }))
    }, '图片处理失败')

  place(crop)
  const close = showPassingOverlay(
    html`
      <div class="sheet" id="ov-crop" role="dialog" aria-modal="true" aria-label="调整头像">
        <div class="panel">
          <p class="title">调整头像</p>
          <p class="note">拖动图片调整位置，满意后点「就这个」。</p>
          <div class="gs-stage" @pointerdown=${grab} @pointermove=${drag} @lostpointercapture=${release}>${picture}</div>
          <label class="gs-dim">
            <span class="note">缩放</span>
            <input type="range" class="slider" style="--at: 0%" min="100" max="300" step="5" value="100" @input=${zoom} />
          </label>
          <div class="actions">
            <button class="button quiet" data-close>取消</button>
            <button class="button" @click=${take}>就这个</button>
          </div>
        </div>
      </div>
    `,
    () => URL.revokeObjectURL(picture.src),
  )
}
