import { isRecord } from '#src/runtime/basics/value-rules'
import { phone } from '#src/ui/phone'
import { localStore, readStoredJson } from '#src/ui/stored/local-store'
import { type CallBackgroundStyle, callBgKeys } from '../../call-background/call-background-rules'

const STORAGE_FULL = '保存失败，存储空间可能不足'

/** Without a role: the keys for all roles. */
export const keysOf = (roleId?: string) => callBgKeys(phone().platform, roleId)

export const pictureOf = (roleId?: string): string => localStore.getItem(keysOf(roleId).img) ?? ''

/** The role's own, else the one for all. */
export const storedStyleFor = (roleId: string): unknown =>
  [keysOf(roleId), keysOf()].map(({ style }) => readStoredJson(style)).find(isRecord)

/** Both are stored or neither. Without a picture, the stored one stays. What is for all roles is for this one, too. */
export const storeBackground = (roleId: string, style: CallBackgroundStyle, picture: string): void => {
  const keys = keysOf(style.perCharacter ? roleId : undefined)
  const before = localStore.getItem(keys.style)
  try {
    localStore.setItem(keys.style, JSON.stringify({ ...style, at: phone().clock.now() }))
    if (picture) localStore.setItem(keys.img, picture)
  } catch {
    if (before === null) localStore.removeItem(keys.style)
    else localStore.setItem(keys.style, before)
    throw new Error(STORAGE_FULL)
  }
  if (!style.perCharacter) forgetCallBackground(roleId)
}

export const forgetPicture = (roleId: string): void => localStore.removeItem(keysOf(roleId).img)

export const forgetCallBackground = (roleId: string): void => {
  for (const key of Object.values(keysOf(roleId))) localStore.removeItem(key)
}
