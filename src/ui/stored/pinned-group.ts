import { localStore } from './local-store'

const KEY = 'vemo_pinned_group'

/** The group that heads the chats of the home; empty for none. */
export const pinnedGroupId = (): string => localStore.getItem(KEY) ?? ''

export const pinGroup = (groupId: string): void => localStore.setItem(KEY, groupId)

export const unpinGroup = (): void => localStore.removeItem(KEY)
