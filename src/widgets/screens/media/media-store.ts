import { createDatabase } from '#src/platform/database'
import { readFileBytes } from '#src/ui/controls/files'
import { loadImage } from '#src/ui/pictures/sample-grid'
import { type Box, CENTRED, cropSourceRect } from '../../crop-rules'
import { newAssetId } from '../../layout-rules'
import type { WidgetMedia } from '../../types'
import type { ImportedImage, WidgetMediaStore } from '../host/host-types'

const ASSETS = 'assets'
const RENDERS = 'renders'

/** Bytes, not blobs: WebKit keeps a blob as a file of its own, and cannot always make one. */
interface Asset {
  bytes: ArrayBuffer
  /** In its stead, from earlier versions. */
  blob?: Blob
  w: number
  h: number
  createdAt: number
}

const database = createDatabase('vemo-ear-widgets', { [ASSETS]: {}, [RENDERS]: {} })

const MOST_PIXELS = 2048
const IMPORT_QUALITY = 0.9
const MOST_RENDERED_PIXELS = 1200
const RENDER_QUALITY = 0.86

const jpegOf = (bytes: BlobPart): Blob => new Blob([bytes], { type: 'image/jpeg' })

interface Picture {
  source: ImageBitmap | HTMLImageElement
  size: Box
  close(): void
}

/** Ready to be drawn, the way up it was taken. */
export const decodePicture = async (blob: Blob): Promise<Picture> => {
  // Off the main thread, where the web view can.
  const bitmap = await window.createImageBitmap?.(blob, { imageOrientation: 'from-image' }).catch(() => undefined)
  if (bitmap) return { source: bitmap, size: [bitmap.width, bitmap.height], close: () => bitmap.close() }
  const url = URL.createObjectURL(blob)
  try {
    const image = await loadImage(url)
    return { source: image, size: [image.naturalWidth, image.naturalHeight], close: () => {} }
  } finally {
    URL.revokeObjectURL(url)
  }
}

/** Draws that part of a picture in that many pixels. */
const encode = async (
  { source }: Picture,
  { sx, sy, sw, sh }: ReturnType<typeof cropSourceRect>,
  [width, height]: Box,
  quality: number,
): Promise<Blob> => {
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  const pen = canvas.getContext('2d')!
  // What can be seen through would become black.
  pen.fillStyle = '#fff'
  pen.fillRect(0, 0, width, height)
  pen.drawImage(source, sx, sy, sw, sh, 0, 0, width, height)
  const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/jpeg', quality))
  if (!blob) throw new Error('图片处理失败')
  return blob
}

const renderKey = ({ assetId, crop }: WidgetMedia, width: number, height: number): string => {
  const { x, y, zoom } = { ...CENTRED, ...crop }
  const size = `${Math.round(width)}x${Math.round(height)}`
  return [assetId, x.toFixed(4), y.toFixed(4), zoom.toFixed(3), size].join('|')
}

const assetOfRender = (key: string): string => key.slice(0, key.indexOf('|'))

const readAsset = (assetId: string): Promise<Asset | undefined> => database((db) => db.get(ASSETS, assetId))

const renderCrop = async (media: WidgetMedia, width: number, height: number): Promise<Blob> => {
  const asset = await readAsset(media.assetId)
  if (!asset) throw new Error('图片读取失败')
  const picture = await decodePicture(jpegOf(asset.blob ?? asset.bytes))
  const scale = Math.min(2, MOST_RENDERED_PIXELS / Math.max(width, height))
  const pixels: Box = [Math.round(width * scale), Math.round(height * scale)]
  try {
    const part = cropSourceRect(media.crop, picture.size, [width, height])
    return await encode(picture, part, pixels, RENDER_QUALITY)
  } finally {
    picture.close()
  }
}

export interface MediaStore extends WidgetMediaStore {
  /**
   * Deletes the pictures that nothing names, and answers how many. `named` is asked when the ids are known,
   * so a picture that comes in meanwhile is safe; where it cannot tell, nothing goes.
   */
  collectGarbage(named: () => Set<string> | null): Promise<number>
}

export const createMediaStore = (): Omit<MediaStore, 'openCropper'> => {
  const sizes = new Map<string, { w: number; h: number }>()
  /** They last as long as the page. */
  const urls = new Map<string, string>()
  const rendering = new Map<string, Promise<string | null>>()
  const held = new Set<string>()

  const render = async (key: string, media: WidgetMedia, width: number, height: number): Promise<string | null> => {
    const stored: ArrayBuffer | Blob | undefined = await database((db) => db.get(RENDERS, key)).catch(() => undefined)
    const blob = stored ? jpegOf(stored) : await renderCrop(media, width, height)
    if (!stored) {
      readFileBytes(blob)
        .then((bytes) => database((db) => db.put(RENDERS, bytes, key)))
        .catch((error) => console.warn('[ear-widgets] render not kept', error))
    }
    const url = URL.createObjectURL(blob)
    urls.set(key, url)
    return url
  }

  return {
    async importImage(file): Promise<ImportedImage> {
      if (!file.type.startsWith('image/')) throw new Error('请选择一张图片')
      const picture = await decodePicture(file)
      const [iw, ih] = picture.size
      const scale = Math.min(1, MOST_PIXELS / Math.max(iw, ih))
      const [w, h] = [iw, ih].map((side) => Math.max(1, Math.round(side * scale))) as [number, number]
      const whole = { sx: 0, sy: 0, sw: iw, sh: ih }
      const blob = await encode(picture, whole, [w, h], IMPORT_QUALITY).finally(picture.close)
      const asset: Asset = { bytes: await readFileBytes(blob), w, h, createdAt: Date.now() }
      const assetId = newAssetId(asset.createdAt)
      held.add(assetId)
      try {
        await database((db) => db.put(ASSETS, asset, assetId))
      } catch (error) {
        console.warn('[ear-widgets] picture not kept', error)
        held.delete(assetId)
        throw new Error('图片没能保存，存储空间可能不足')
      }
      sizes.set(assetId, { w, h })
      return { assetId, w, h }
    },

    release(assetIds) {
      for (const id of assetIds) held.delete(id)
    },

    async assetMeta(assetId) {
      const known = sizes.get(assetId)
      if (known) return known
      const asset = await readAsset(assetId)
      if (!asset) return null
      const { w, h } = asset
      sizes.set(assetId, { w, h })
      return { w, h }
    },

    async assetUrl(assetId) {
      const asset = await readAsset(assetId)
      return asset ? URL.createObjectURL(jpegOf(asset.blob ?? asset.bytes)) : null
    },

    cachedUrl: (media, width, height) => (media && urls.get(renderKey(media, width, height))) ?? null,

    renderUrl(media, width, height) {
      if (!media?.assetId || !width || !height) return Promise.resolve(null)
      const key = renderKey(media, width, height)
      const known = urls.get(key)
      if (known) return Promise.resolve(known)
      const running =
        rendering.get(key) ??
        render(key, media, width, height)
          .catch((error) => {
            console.warn('[ear-widgets] picture not rendered', error)
            return null
          })
          .finally(() => rendering.delete(key))
      rendering.set(key, running)
      return running
    },

    async collectGarbage(named) {
      try {
        return await database(async (db) => {
          const change = db.transaction([ASSETS, RENDERS], 'readwrite')
          const assets = (await change.objectStore(ASSETS).getAllKeys()) as string[]
          const renders = (await change.objectStore(RENDERS).getAllKeys()) as string[]
          const known = named()
          const isGone = (assetId: string) => known !== null && !known.has(assetId) && !held.has(assetId)
          const gone = assets.filter(isGone)
          await Promise.all([
            ...gone.map((key) => change.objectStore(ASSETS).delete(key)),
            ...renders
              .filter((key) => isGone(assetOfRender(key)))
              .map((key) => change.objectStore(RENDERS).delete(key)),
            change.done,
          ])
          for (const id of gone) sizes.delete(id)
          return gone.length
        })
      } catch (error) {
        console.warn('[ear-widgets] clean-up', error)
        return 0
      }
    },
  }
}
