import { createClockTool } from '../agent/general-tools/clock-tool'
import { createLocationTool } from '../agent/general-tools/location-tool'
import { createOpenAppTool, createOpenLinkTool } from '../agent/general-tools/open-tools'
import { createWebSearchTool } from '../agent/general-tools/web-search-tool'
import { createChatRoutes } from '../agent/routes'
import { createChatRows } from '../chat/prompt-rows'
import { createPinnedNotesTool } from '../chat/tools/pinned-notes-tool'
import { createSignatureTool } from '../chat/tools/signature-tool'
import { createStickerTools } from '../chat/tools/sticker-tools'
import { createCalendarTools } from '../journal/calendar/calendar-tools'
import { createReminderTools, passOnReminders, renewReminderNotices } from '../journal/calendar/reminder-tools'
import { createImageTools } from '../journal/library/image-tools'
import { applyMarkersOfRewrittenChat, applySelfLookMarkers, createSelfLookRows } from '../journal/library/self-look'
import { createNoteTools } from '../journal/notes/note-tools'
import { createNotionTools } from '../journal/notion/notion-tools'
import { createJournalRows } from '../journal/prompt-rows'
import { createJournalRoutes } from '../journal/routes'
import { createBabyTools } from '../life/nursery/baby-tools'
import { createOwnLifeTool } from '../life/own-life/own-life-tool'
import { createLifeRows } from '../life/prompt-rows'
import { createAndroidTools } from '../presence/android-tools'
import { createLockTools } from '../presence/app-lock/lock-tools'
import { createToyTool } from '../presence/toy/toy-tool'
import { createGuessGameTools } from '../relations/games/guess-game'
import { createImprintRoutes } from '../relations/games/imprints/imprint-routes'
import { createMemoryRoutes } from '../relations/memory/memory-routes'
import { createMemoryTool } from '../relations/memory/memory-tool'
import { createRelationsRows } from '../relations/prompt-rows'
import { createPeerTools, createRelationsTools } from '../relations/tools'
import { createPhoneChatsTool } from '../role-phone/friends/chats-tool'
import { createRolePhoneRows } from '../role-phone/prompt-rows'
import {
  createBrowserTool,
  createDiaryTool,
  createPasscodeTools,
  createPeriodTool,
  createWishlistTool,
} from '../role-phone/records/record-tools'
import { createWallpaperTool } from '../role-phone/records/wallpaper-tool'
import { forgetDeletedRole, pruneOrphanCharacterRefs } from '../role-phone/role-references'
import { createShopTools, createUserCartTool } from '../role-phone/shop/shop-tools'
import { createMemoTool } from '../role-phone/traces/memo-tool'
import { createWalletTools } from '../role-phone/wallet/wallet-tools'
import type { Joins } from '../runtime/joins'
import { logFailure } from '../runtime/log-failure'
import type { Runtime } from '../runtime/runtime'
import { createFriendTools } from '../social/friends/friend-tools'
import { createGatheringTools, createGroupTools } from '../social/groups/group-tools'
import { createMomentTools } from '../social/moments/moment-tools'
import { createSocialRows } from '../social/prompt-rows'
import { createRosterTool, createUserChatTool } from '../social/roster-tools'
import { createMapPlaceTools } from '../town/map-places/map-place-tools'
import { createTownRows } from '../town/prompt-rows'
import { createTownTools, townForm } from '../town/tools/town-tools'
import { refreshTownForTurn } from '../town/town'
import { createVoiceRoutes } from '../voice/routes'
import { createSpeakTool } from '../voice/speak-tool'
import { createVoiceMessageTool } from '../voice/speech/voice-message-tool'
import { createWidgetRows } from '../widgets/prompt-rows'

/** Each feature joins the rest here, one line at each place. The order is the order in which things happen. */
export const createJoins = (rt: Runtime): Joins => ({
  tools: [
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
  ],
  promptRows: {
    ...createLifeRows(rt),
    ...createRelationsRows(rt),
    ...createChatRows(rt),
    ...createSocialRows(rt),
    ...createRolePhoneRows(rt),
    ...createJournalRows(rt),
    ...createSelfLookRows(rt),
    ...createTownRows(rt),
    ...createWidgetRows(rt),
  },
  routes: {
    ...createChatRoutes(rt),
    ...createMemoryRoutes(rt),
    ...createImprintRoutes(rt),
    ...createJournalRoutes(rt),
    ...createVoiceRoutes(rt),
  },
  beforeTurn: [() => refreshTownForTurn(rt)],
  chatMessageAdded: [(message) => rt.bodies.feedEmbodiedMessage(message)],
  userMessageStored: [
    (message) => rt.emotionSync.beginEmotionTurn(message),
    (message, payload) => rt.continuousRuntime.userMessageStored(message, payload),
  ],
  replyStored: [
    (reply, userMessage) => userMessage && rt.continuousRuntime.replyStored(reply),
    (reply, userMessage) => userMessage && rt.emotionSync.endEmotionTurn(userMessage, reply),
    (reply, userMessage) =>
      userMessage && rt.aiFriends.triggerMentionChats(reply.characterId, `${userMessage.content}\n${reply.content}`),
    (_, userMessage) =>
      logFailure(
        userMessage ? '[world-chat-spark-chat]' : '[world-chat-spark-reply]',
        rt.chatSparks.runWorldChatSparks,
      ),
  ],
  chatRewritten: [
    (roleId) => rt.bodies.rebuildEmbodiedState(roleId),
    (roleId) => applyMarkersOfRewrittenChat(rt, roleId),
    (roleId) => rt.homeDesigns.collectFromChat(roleId),
  ],
  toolRan: [(tool, outcome) => rt.continuousRuntime.toolRan(tool, outcome)],
  beforeDataSave: [
    () => logFailure('[self-look]', () => applySelfLookMarkers(rt)),
    () => logFailure('[home-design]', () => rt.homeDesigns.collect()),
  ],
  afterDataWrite: [
    async () => rt.toy.heedRecords(),
    () => rt.androidDelivery.recordsWritten(),
    () => rt.adultPersonas.heedRecords(),
  ],
  afterSettingsWrite: [
    async () => rt.toy.heedRecords(),
    () => rt.androidDelivery.recordsWritten(),
    () => rt.adultPersonas.heedRecords(),
  ],
  recordsImported: async (leftovers) => (await import('../journal/backup/leftovers')).clearLeftovers(rt, leftovers),
  startSteps: [
    () => rt.continuousRuntime.start(),
    () => rt.notifications.listenForTaps(),
    () => rt.systemPush.listenForPushTaps(rt.offlinePush),
    () => rt.appLock.start(),
    () => rt.toy.start(),
    () => rt.worldReflections.endBrokenOff(),
  ],
  delayedJobs: [
    { delay: 0, tag: '[android-proactive]', run: () => rt.androidDelivery.start() },
    { delay: 0, tag: '[notification]', run: () => renewReminderNotices(rt) },
    { delay: 0, tag: '[morning-call]', run: () => rt.morningCall.renewInBrowser() },
    { delay: 0, tag: '[group-memory]', run: () => rt.groupReplyWorker.followAccount() },
    { delay: 150, tag: '[storage] 内联媒体迁移失败，保持内联原样', run: () => rt.chatMedia.moveInlineMediaToFiles() },
    { delay: 200, tag: '[orphan-character-refs]', run: (loaded) => pruneOrphanCharacterRefs(rt, loaded) },
    { delay: 250, tag: '[world-system-startup]', run: () => rt.worldDays.runWorldSchedule() },
    { delay: 350, tag: '[world-chat-spark-startup]', run: () => rt.chatSparks.runWorldChatSparks() },
    { delay: 1800, tag: '[affection]', run: () => rt.ratings.start() },
    { delay: 5000, tag: '[heart-trace]', run: () => rt.heartTraces.start() },
    { delay: 20_000, tag: '[storage] 应急快照搬家失败，下次再试', run: () => rt.chatMedia.moveEmergencySnapshot() },
  ],
  pageShown: [
    () => rt.ratings.runDueAffectionRatings(),
    () => rt.heartTraces.runDueHeartTraces(),
    async () => rt.town.enabled() && (await rt.town.changes()).scenes.kick(),
    () => logFailure('[world-system-resume]', rt.worldDays.runWorldSchedule),
    () => logFailure('[world-chat-spark-resume]', rt.chatSparks.runWorldChatSparks),
  ],
  pushTokenStored: [
    { tag: '[push-report]', run: (token) => rt.pushRelay.registerPushToken(token) },
    { tag: '[push-state-sync]', run: () => rt.pushRelay.syncProactivePushState() },
  ],
  beforeRoleDeleted: [
    (roleId) => rt.wallet.returnTransfersOfRole(roleId),
    (roleId) => rt.groupChats.dropFromTitles(roleId),
  ],
  roleDeleted: [
    (roleId) => forgetDeletedRole(rt, roleId),
    (roleId) => rt.groupMemoryStore.forgetRole(roleId),
    (roleId) => rt.journalArt.forgetRole(roleId),
    (roleId) => rt.spaces.forgetRole(roleId),
    (roleId) => rt.worldDays.forgetRole(roleId),
    (roleId) => rt.checkIn.forgetRole(roleId),
    (roleId) => rt.morningCall.forgetRole(roleId),
    (roleId) => passOnReminders(rt, roleId),
    (roleId) => rt.appLock.forgetRole(roleId),
    (roleId) => rt.homeDesigns.forgetRole(roleId),
    // For what screens keep of a role themselves.
    (roleId) => rt.phone.events.emit('vemo-role-deleted', { roleId }),
  ],
  rosterGrew: [() => rt.ratings.runDueAffectionRatings()],
})
