import { agent } from '../../../ui/agent'
import { dialogs } from '../../../ui/dialog'
import { localStore, storeIfRoom } from '../../../ui/local-store'
import { phone } from '../../../ui/phone'
import type { SocialThread } from '../../types'
import type { SocialClient } from './view'

const MODEL_SYNC_KEY = 'vemo_social_model_sync'

const modelSyncConsent = async () => {
  if (agent().getSettings().socialModelSyncConsent === true) return true
  const agreed = await dialogs.confirm('群聊里的角色需要在服务器上使用你的模型接口来回复，是否同步（加密保存）？')
  if (agreed) await agent().saveSettings({ socialModelSyncConsent: true }).catch(console.warn)
  return agreed
}

const loadModelSync = (): unknown => {
  try {
    return JSON.parse(localStore.getItem(MODEL_SYNC_KEY) ?? '')
  } catch {
    return null
  }
}

export const connectClient = (onChange: () => void): SocialClient =>
  agent().createSocialClient!({
    onChange,
    onGroupMessages: (groupId, messages) => agent().ingestServerGroupMessages?.(groupId, messages).catch(console.warn),
    modelSyncConsent,
    modelSyncStore: { load: loadModelSync, save: (record) => storeIfRoom(MODEL_SYNC_KEY, JSON.stringify(record)) },
  })

/** Nothing is asked of the server while the app is away; afterwards the same thread is open again. */
export const restWhileHidden = (client: SocialClient, isShown: () => boolean): void => {
  let suspended = false
  let thread: SocialThread | null = null

  const suspend = () => {
    if (suspended || !isShown()) return
    suspended = true
    thread = client.state.thread ?? thread
    client.close()
  }

  const resume = async () => {
    if (!suspended) return
    suspended = false
    const opened = isShown() && (await client.open())
    if (suspended) return
    if (opened && thread) void client.selectThread(thread)
    thread = null
  }

  phone().page.onHide(suspend)
  phone().page.onLeave(suspend)
  phone().page.onShow(resume)
  window.addEventListener('pageshow', resume)
}
