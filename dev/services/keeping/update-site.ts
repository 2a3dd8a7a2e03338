/*
 * Serves a single JSON manifest for update checks on an open route.
 */
import { type PracticeService, startPracticeService } from '../practice-service'

export const UPDATE_SITE = 'https://updates.test'

export interface PracticeUpdateSite extends PracticeService {
  /** What it publishes; change it at will. */
  manifest: Record<string, unknown>
}

export const startUpdateSite = async (): Promise<PracticeUpdateSite> => {
  const notes = '练习用的版本，装不了。\n· 备份带上了图片和语音\n· 修好了一些小毛病'
  const manifest = { versionCode: 43, versionName: '3.13', apkUrl: 'vemo-3.13.apk', notes }
  const service = await startPracticeService({
    address: UPDATE_SITE,
    identify: () => undefined,
    routes: {},
    openRoutes: { 'GET /version.json': () => manifest },
  })
  // This is the very object the route returns, so changing its fields shows in the next answer,
  // while assigning a new manifest to the property does not.
  return { ...service, manifest }
}
