import { createClockTool } from '#src/agent/general-tools/clock-tool'
import { createLocationTool } from '#src/agent/general-tools/location-tool'
import { createOpenAppTool, createOpenLinkTool } from '#src/agent/general-tools/open-tools'
import { createWebSearchTool } from '#src/agent/general-tools/web-search-tool'
import { createCoreRows } from '#src/agent/prompt/core-rows'
import type { PromptRows } from '#src/agent/prompt/prompt-row-rules'
import type { LocalTool } from '#src/agent/tools/local-tool-rules'
import { createChatRows } from '#src/chat/prompt-rows'
import { createPinnedNotesTool } from '#src/chat/tools/pinned-notes-tool'
import { createSignatureTool } from '#src/chat/tools/signature-tool'
import { createStickerTools } from '#src/chat/tools/sticker-tools'
import { createCalendarTools } from '#src/journal/calendar/calendar-tools'
import { createReminderTools } from '#src/journal/calendar/reminder-tools'
import { createImageTools } from '#src/journal/library/image-tools'
import { createSelfLookRows } from '#src/journal/library/self-look'
import { createNoteTools } from '#src/journal/notes/note-tools'
import { createNotionTools } from '#src/journal/notion/notion-tools'
import { createJournalRows } from '#src/journal/prompt-rows'
import { createBabyTools } from '#src/life/nursery/baby-tools'
import { createOwnLifeTool } from '#src/life/own-life/own-life-tool'
import { createLifeRows } from '#src/life/prompt-rows'
import { createAndroidTools } from '#src/presence/android-tools'
import { createLockTools } from '#src/presence/app-lock/lock-tools'
import { createToyTool } from '#src/presence/toy/toy-tool'
import { createGuessGameTools } from '#src/relations/games/guess-game'
import { createMemoryTool } from '#src/relations/memory/memory-tool'
import { createRelationsRows } from '#src/relations/prompt-rows'
import { createPeerTools, createRelationsTools } from '#src/relations/tools'
import { createPhoneChatsTool } from '#src/role-phone/friends/chats-tool'
import { createRolePhoneRows } from '#src/role-phone/prompt-rows'
import {
  createBrowserTool,
  createDiaryTool,
  createPasscodeTools,
  createPeriodTool,
  createWishlistTool,
} from '#src/role-phone/records/record-tools'
import { createWallpaperTool } from '#src/role-phone/records/wallpaper-tool'
import { createShopTools, createUserCartTool } from '#src/role-phone/shop/shop-tools'
import { createMemoTool } from '#src/role-phone/traces/memo-tool'
import { createWalletTools } from '#src/role-phone/wallet/wallet-tools'
import type { LateTools } from '#src/runtime/joins'
import type { Runtime } from '#src/runtime/runtime'
import { createFriendTools } from '#src/social/friends/friend-tools'
import { createGatheringTools, createGroupTools } from '#src/social/groups/group-tools'
import { createMomentTools } from '#src/social/moments/moment-tools'
import { createSocialRows } from '#src/social/prompt-rows'
import { createRosterTool, createUserChatTool } from '#src/social/roster-tools'
import { createMapPlaceTools } from '#src/town/map-places/map-place-tools'
import { createTownRows } from '#src/town/prompt-rows'
import { createTownTools, townForm } from '#src/town/tools/town-tools'
import { createSpeakTool } from '#src/voice/speak-tool'
import { createVoiceMessageTool } from '#src/voice/speech/voice-message-tool'
import { createWidgetRows } from '#src/widgets/prompt-rows'

/** In the order in which a model is offered them. */
const toolsOf = (rt: Runtime): LocalTool[] => [
  createMemoryTool(rt),
  ...createRelationsTools(rt),
  ...createMapPlaceTools(rt).map((tool) => townForm(rt, tool)),
  ...createNoteTools(rt),
  ...createNotionTools(rt),
  ...createReminderTools(rt),
  ...createCalendarTools(rt),
  createLocationTool(rt),
  createSpeakTool(rt),
  ...createGuessGameTools(rt),
  createWebSearchTool(rt),
  createOpenAppTool(rt),
  createOwnLifeTool(rt),
  createToyTool(rt),
  createVoiceMessageTool(rt),
  ...createLockTools(rt),
  ...createAndroidTools(rt),
  createOpenLinkTool(rt),
  createClockTool(rt),
  ...createGroupTools(rt),
  createRosterTool(rt),
  ...createGatheringTools(rt),
  ...createPeerTools(rt),
  ...createMomentTools(rt),
  ...createFriendTools(rt),
  ...createPasscodeTools(rt),
  createDiaryTool(rt),
  createPhoneChatsTool(rt),
  createWishlistTool(rt),
  createPinnedNotesTool(rt),
  createBrowserTool(rt),
  createPeriodTool(rt),
  createUserChatTool(rt),
  ...createShopTools(rt),
  ...createWalletTools(rt),
  createSignatureTool(rt),
  ...createStickerTools(rt),
  createUserCartTool(rt),
  ...createBabyTools(rt),
  createMemoTool(rt),
  createWallpaperTool(rt),
  ...createImageTools(rt),
  ...createTownTools(rt),
]

/** Their names give their places, so the order here does not matter. */
const rowsOf = (rt: Runtime): PromptRows => ({
  ...createCoreRows(rt),
  ...createLifeRows(rt),
  ...createRelationsRows(rt),
  ...createChatRows(rt),
  ...createSocialRows(rt),
  ...createRolePhoneRows(rt),
  ...createJournalRows(rt),
  ...createSelfLookRows(rt),
  ...createTownRows(rt),
  ...createWidgetRows(rt),
})

/** What roles can do, and what they are told. The first turn waits for it, and so does all that comes late. */
export const createLateTools = (rt: Runtime): LateTools => {
  let areThere = false
  return {
    async come() {
      if (areThere) return
      areThere = true
      rt.joins.tools.push(...toolsOf(rt))
      Object.assign(rt.joins.promptRows, rowsOf(rt))
    },
  }
}
