import { agent } from '#src/ui/agent'
import { ask } from '#src/ui/overlays/dialog'
import { phone } from '#src/ui/phone'
import { readStoredJson, storeIfRoom } from '#src/ui/stored/local-store'
import type { SocialThread } from '../../types'
import type { SocialClient } from './view'

const MODEL_SYNC_KEY = 'vemo_social_model_sync'

/** Servers that may not have the model's key. Otherwise every opening of a group would ask again. */
const refused = new Set<string>()

/** For whoever wants now what takes the key. */
export const askAgain = (): void => refused.clear()

const askForModelSync = async (serverAddress: string) => {
  const agreed = await ask({
    title: '群聊里的角色需要在服务器上使用你的模型接口来回复，是否同步（加密保存）？',
    note: `当前角色的接口地址、模型名和密钥会交给 ${serverAddress}，以后换了也会跟着同步。`,
    yes: '同步',
    no: '取消',
  })
  if (agreed) await agent().saveSettings({ socialModelSyncConsent: serverAddress }).catch(console.warn)
  else refused.add(serverAddress)
  return agreed === true
}

const createModelSyncConsent = () => {
  /** By server. A question may still stand when the app comes back and the group opens anew. */
  const asking = new Map<string, Promise<boolean>>()
  return async (serverAddress: string) => {
    // Older versions stored a yes that names no server.
    if (agent().getSettings().socialModelSyncConsent === serverAddress) return true
    if (refused.has(serverAddress)) return false
    const answer = asking.get(serverAddress) ?? askForModelSync(serverAddress)
    asking.set(serverAddress, answer)
    return answer.finally(() => asking.delete(serverAddress))
  }
}

export const connectClient = (onChange: () => void): Promise<SocialClient> =>
  agent().createSocialClient!({
    onChange,
    onGroupMessages: (groupId, messages) => agent().ingestServerGroupMessages?.(groupId, messages).catch(console.warn),
    modelSyncConsent: createModelSyncConsent(),
    modelSyncStore: {
      load: () => readStoredJson(MODEL_SYNC_KEY),
      save: (record) => storeIfRoom(MODEL_SYNC_KEY, JSON.stringify(record)),
    },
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
