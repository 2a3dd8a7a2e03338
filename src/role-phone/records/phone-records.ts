import { deepClone } from '#src/runtime/basics/clone-rules'
import { localToday } from '#src/runtime/basics/date-rules'
import { newestFirst } from '#src/runtime/basics/list-rules'
import { shortText, textOf } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { Character } from '#src/runtime/types'
import { hasIntimateWords } from '../shop/product-rules'
import { MEMOS_CHANGED } from '../traces/heart-trace-rules'
import type { BrowserHistoryEntry, HeartTraceMemo, PhoneEntry, PhonePlace } from '../types'
import { checkPhoneWallpaper } from './wallpaper-rules'

const PHONE_PEEK_DAILY_LIMIT = 5

type Done = Promise<{ ok: true }>

/** What lies in a role's phone, and the two ways in. Lists come as copies, newest first; an unknown role has none. */
export interface PhoneRecords {
  getPhoneDiary(roleId: string): PhoneEntry[]
  deletePhoneDiaryEntry(roleId: string, entryId: string): Done
  /** With a minor, without what the shop hides as well. */
  getPhoneWishlist(roleId: string): PhoneEntry[]
  getBrowserHistory(roleId: string): BrowserHistoryEntry[]
  /** In the order in which they were saved. */
  getPhonePlaces(roleId: string): PhonePlace[]
  savePhonePlace(roleId: string, place: { name?: string; address?: string }): Promise<PhonePlace>
  getPhoneMemos(roleId: string): HeartTraceMemo[]
  deletePhoneMemo(roleId: string, memoId: string): Done
  setPhoneWallpaper(roleId: string, value: string): Promise<{ ok: true; message: string }>

  /** Made and saved when it is first needed, and kept for life. Empty for an unknown role. */
  ensurePhonePasscode(roleId: string): Promise<string>
  phoneHasPasscode(roleId: string): boolean
  verifyPhonePasscode(roleId: string, input: string): Promise<boolean>
  /** Spends one of the day's peeks, which all roles share. */
  peekPhone(roleId: string): Promise<{ ok: true; remaining: number }>
  getPhonePeekRemaining(): number
}

/** Of two that were written in the same moment, the later one comes first too. */
const newestCopies = <Entry extends { createdAt: number }>(entries: Entry[] = []): Entry[] =>
  newestFirst(deepClone(entries))

export const createPhoneRecords = (rt: Runtime): PhoneRecords => {
  const phoneOf = (roleId: string) => rt.roles.findRole(roleId)?.character
  const onWeb = () => rt.phone.platform === 'web'
  const today = () => localToday(rt.phone.clock.now())

  /** Not `requireRole`: a missing id must never mean the active role's phone. */
  const requirePhone = (roleId: string): Character => {
    const character = phoneOf(roleId)
    if (!character) throw new Error('角色不存在')
    return character
  }

  const save = (roleId: string, patch: Partial<Character>): Promise<void> => {
    rt.roles.patchCharacter(roleId, patch)
    return rt.records.persistSettings()
  }

  const ensurePhonePasscode = async (roleId: string) => {
    const character = phoneOf(roleId)
    if (!character || character.phonePasscode) return character?.phonePasscode ?? ''
    const phonePasscode = String(1000 + Math.floor(rt.phone.random() * 9000))
    await save(roleId, { phonePasscode })
    return phonePasscode
  }

  const getPhonePeekRemaining = () => {
    const { date, count } = rt.records.settings().phonePeekQuota
    return Math.max(0, PHONE_PEEK_DAILY_LIMIT - (date === today() ? count : 0))
  }

  return {
    getPhoneDiary: (roleId) => newestCopies(phoneOf(roleId)?.phoneDiary),
    getPhoneWishlist(roleId) {
      const wishes = newestCopies(phoneOf(roleId)?.phoneWishlist)
      return rt.roles.isWithMinor(roleId) ? wishes.filter(({ content }) => !hasIntimateWords(content)) : wishes
    },
    getBrowserHistory: (roleId) => newestCopies(phoneOf(roleId)?.browserHistory),
    getPhonePlaces: (roleId) => deepClone(phoneOf(roleId)?.phonePlaces ?? []),
    getPhoneMemos: (roleId) => (onWeb() ? [] : newestCopies(phoneOf(roleId)?.phoneMemos)),

    async deletePhoneDiaryEntry(roleId, entryId) {
      const { phoneDiary } = requirePhone(roleId)
      const kept = phoneDiary.filter(({ id }) => id !== String(entryId))
      if (kept.length === phoneDiary.length) throw new Error('这篇日记已经不在了')
      await save(roleId, { phoneDiary: kept })
      return { ok: true }
    },

    async savePhonePlace(roleId, { name, address }) {
      if (onWeb()) throw new Error('当前设备不可用')
      const { phonePlaces = [] } = requirePhone(roleId)
      const place = { id: rt.newId(), name: shortText(name, 80), address: shortText(address, 200) }
      if (!place.name) throw new Error('请填写地点名称')
      await save(roleId, { phonePlaces: [...phonePlaces, place] })
      return { ...place }
    },

    async deletePhoneMemo(roleId, memoId) {
      if (onWeb()) throw new Error('当前设备不支持便签')
      const memos = phoneOf(roleId)?.phoneMemos ?? []
      const kept = memos.filter(({ id }) => id !== memoId)
      if (kept.length === memos.length) throw new Error('这条便签已经不在了')
      await save(roleId, { phoneMemos: kept })
      rt.phone.events.emit(MEMOS_CHANGED, { owner: roleId })
      return { ok: true }
    },

    async setPhoneWallpaper(roleId, value) {
      requirePhone(roleId)
      await save(roleId, { phoneWallpaper: onWeb() ? textOf(value) : checkPhoneWallpaper(value) })
      rt.phone.events.emit('vemo-phone-wallpaper-changed', { owner: roleId })
      return { ok: true, message: '小手机壁纸已保存' }
    },

    ensurePhonePasscode,
    phoneHasPasscode: (roleId) => Boolean(phoneOf(roleId)?.phonePasscode),

    async verifyPhonePasscode(roleId, input) {
      const passcode = await ensurePhonePasscode(roleId)
      return passcode !== '' && textOf(input).trim() === passcode
    },

    getPhonePeekRemaining,

    async peekPhone(roleId) {
      requirePhone(roleId)
      const remaining = getPhonePeekRemaining() - 1
      if (remaining < 0) throw new Error(`今天已经偷看过 ${PHONE_PEEK_DAILY_LIMIT} 次了，明天再来吧。`)
      rt.records.settings().phonePeekQuota = { date: today(), count: PHONE_PEEK_DAILY_LIMIT - remaining }
      await rt.records.persistSettings()
      return { ok: true, remaining }
    },
  }
}
