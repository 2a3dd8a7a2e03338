import type { SampledGrid } from '#src/looks/sampled-grid-rules'
import { phone } from '#src/ui/phone'
import { pictureBlob } from '#src/ui/pictures/picture-blob'
import { sampleImageGrid } from '#src/ui/pictures/sample-grid'
import { isPresetWallpaper } from '../../records/wallpaper-rules'
import type { Lightened } from './wallpaper-worker'
import WallpaperWorker from './wallpaper-worker?worker'

/** Up to this length a picture is read sooner than a worker starts. */
const LIGHT_CHARACTERS = 600_000

export interface WallpaperPicture {
  /** A short one: megabytes in a style would be parsed again and again. Empty without a picture. */
  address: string
  grid(): Promise<SampledGrid | null>
}

export const NO_PICTURE: WallpaperPicture = { address: '', grid: async () => null }

const pictureAt = (address: string, read: () => Promise<Blob>): WallpaperPicture => {
  let grid: Promise<SampledGrid | null> | undefined
  return {
    address,
    grid: () =>
      (grid ??= read()
        .then(sampleImageGrid)
        .catch(() => null)),
  }
}

const lighten = (source: string): Promise<Lightened | null> =>
  new Promise((resolve) => {
    const worker = new WallpaperWorker()
    worker.onmessage = worker.onerror = (event: Event) => {
      worker.terminate()
      resolve((event as MessageEvent).data ?? null)
    }
    worker.postMessage(source)
  })

/** No picture for anything that is not the app's own, since an imported record may name any host. Never fails. */
export const readWallpaper = async (source: string): Promise<WallpaperPicture> => {
  if (isPresetWallpaper(source)) {
    const address = new URL(source, document.baseURI).href
    return pictureAt(address, async () => (await phone().pageFetch(address)).blob())
  }
  if (source.length > LIGHT_CHARACTERS && 'OffscreenCanvas' in window) {
    const light = await lighten(source).catch(() => null)
    if (light) return { address: URL.createObjectURL(light.picture), grid: async () => light.grid }
  }
  const picture = pictureBlob(source)
  return picture ? pictureAt(URL.createObjectURL(picture), async () => picture) : NO_PICTURE
}
