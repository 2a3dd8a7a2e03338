import type { ChatMessage, SummaryChoiceRequest } from '#src/agent/types'
import type { JournalPageKey } from '#src/journal/types'
import type { WorldReflection } from '#src/life/types'
import type { ThemeBgKind } from '#src/looks/backgrounds/theme-bg-rules'
import type { EmotionChange } from '#src/relations/types'
import type { BlockReactionOutcome } from '#src/social/types'
import type { Settings } from '../types'

/** A tool that a role uses. */
interface ToolUse {
  name: string
  title: string
  conversationId: string
  /** Outside the user's own chat: in a group, say, while a reply is written here. */
  elsewhere?: boolean
}

interface NotificationTap {
  conversationId?: string
  characterId?: string
  kind?: string
  scheduledAt?: number
}

interface IncomingCall {
  kind?: string
  firedAt?: number
  characterId?: string
  scheduledAt?: number
}

/**
 * Every event that the app sends through the page's window, with its detail. Callers from outside hear them and send
 * some themselves, so a name or a field stays as it is.
 */
export interface AppEvents {
  'morvik-ready': Settings
  'morvik-settings-changed': Settings
  /** Another role is the active one, or one has been deleted. */
  'morvik-profile-changed': Settings
  'vemo-role-deleted': { roleId: string }

  'morvik-open-conversation': NotificationTap
  'morvik-call-incoming': IncomingCall
  'morvik-messages-arrived': { conversationIds: string[] }
  'vemo-android-proactive-delivered': { conversationIds: string[] }
  'vemo-android-context': { conversationId: string }
  'vemo-android-summary-choice': SummaryChoiceRequest
  'morvik-tool-start': ToolUse
  'morvik-tool-end': ToolUse
  'morvik-ble-tool-unsupported': { message: string }
  'vemo-app-lock-status': undefined
  'morvik-lockdown-changed': undefined

  'morvik-affection-changed': {
    profileId: string
    kind: 'ai' | 'character' | 'user'
    targetProfileId?: string
    score: number | null
  }
  'morvik-emotion-changed': {
    profileId: string
    changes: EmotionChange[]
    trigger?: string
    reason?: string
    updatedAt?: number
    deletedEntryId?: string
  }
  'morvik-star-map-changed': { characterId: string }

  'morvik-wallet-changed': { transferId: string; status: string }
  'vemo-balance-changed': undefined
  'vemo-shop-changed': undefined
  'vemo-phone-memos-changed': { owner: string }
  'vemo-phone-diary-changed': { owner: string }
  'vemo-phone-wallpaper-changed': { owner: string }
  /** One role has written to another. */
  'vemo-private-line-added': { friendshipId: string }

  'morvik-moments-changed': undefined
  'morvik-groups-changed': undefined
  'morvik-group-message': { groupId: string; message: ChatMessage }
  'morvik-user-blocked-reaction': { profileId: string; actions: BlockReactionOutcome[] }
  'vemo-open-group-memory': { localProfileId: string; groupId: string; groupName: string }

  'vemo-android-life-changed': undefined
  'morvik-world-reflection-changed': { characterId: string; localDate: string; reflection?: WorldReflection }
  'morvik-chat-spark-changed': { characterId: string }[]
  'vemo-city-changed': undefined
  'vemo-city-scene-message': { sceneId: string; messageId: string }

  'vemo-calendar-changed': undefined
  'vemo-journal-art-changed': { owner: string; key: JournalPageKey }
  'vemo-android-library-background': undefined
  'vemo-home-design': undefined
  'vemo-theme-bg-changed': { theme: string; kind: ThemeBgKind; action: 'image' | 'reset' }
  'vemo-fixed-home-changed': { active: boolean; epoch: number }

  'vemo-android-parity-ready': undefined
  'vemo-android-effects-changed': undefined
  'vemo-android-page-recover': undefined
  'vemo-android-role-saved': undefined
  'vemo-android-role-recover': undefined
}
