import { createClockTool } from '#src/agent/general-tools/clock-tool'
import { createOpenLinkTool } from '#src/agent/general-tools/open-tools'
import type { LocalTool } from '#src/agent/tools/local-tool-rules'
import { createPinnedNotesTool } from '#src/chat/tools/pinned-notes-tool'
import { createSignatureTool } from '#src/chat/tools/signature-tool'
import { createStickerTools } from '#src/chat/tools/sticker-tools'
import { createImageTools } from '#src/journal/library/image-tools'
import { createBabyTools } from '#src/life/nursery/baby-tools'
import { createOwnLifeTool } from '#src/life/own-life/own-life-tool'
import { createAndroidTools } from '#src/presence/android-tools'
import { createLockTools } from '#src/presence/app-lock/lock-tools'
import { createToyTool } from '#src/presence/toy/toy-tool'
import { createPeerTools } from '#src/relations/tools'
import { createPhoneChatsTool } from '#src/role-phone/friends/chats-tool'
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
import { createRosterTool, createUserChatTool } from '#src/social/roster-tools'
import { createTownTools } from '#src/town/tools/town-tools'
import { createVoiceMessageTool } from '#src/voice/speech/voice-message-tool'

/** In the order in which a model is offered them, behind those in `joins.ts`. */
const toolsOf = (rt: Runtime): LocalTool[] => [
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

/** The tools that not every role starts from. The first turn waits for them. */
export const createLateTools = (rt: Runtime): LateTools => {
  let areThere = false
  return {
    async come() {
      if (areThere) return
      areThere = true
      rt.joins.tools.push(...toolsOf(rt))
    },
  }
}
