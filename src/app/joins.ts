import { createChatRoutes } from '#src/agent/routes'
import { passOnReminders, renewReminderNotices } from '#src/journal/calendar/reminder-notices'
import { applyMarkersOfRewrittenChat, applySelfLookMarkers } from '#src/journal/library/self-look'
import { createJournalRoutes } from '#src/journal/routes'
import { followPhoneZone } from '#src/life/phone-zone'
import { createImprintRoutes } from '#src/relations/games/imprints/imprint-routes'
import { createMemoryRoutes } from '#src/relations/memory/memory-routes'
import { forgetDeletedRole, pruneOrphanCharacterRefs } from '#src/role-phone/role-references'
import type { Joins } from '#src/runtime/joins'
import { logFailure } from '#src/runtime/log-failure'
import { askOverOldWords, heedMessage, heedTone, readCards } from '#src/runtime/role/own-words'
import type { Runtime } from '#src/runtime/runtime'
import { noteNewPhone, removeUnnamedMedia } from '#src/runtime/storage/media/unnamed-media'
import { hasCompany } from '#src/social/company'
import { takeLeaveOfServer } from '#src/social/server/server-character'
import { refreshTownForTurn } from '#src/town/town'
import { createVoiceRoutes } from '#src/voice/routes'

/** Each feature joins the rest here, one line at each place. The order is the order in which things happen. */
export const createJoins = (rt: Runtime): Joins => ({
  tools: [],
  promptRows: {},
  routes: {
    ...createChatRoutes(rt),
    ...createMemoryRoutes(rt),
    ...createImprintRoutes(rt),
    ...createJournalRoutes(rt),
    ...createVoiceRoutes(rt),
  },
  beforeTurn: [() => refreshTownForTurn(rt)],
  chatMessageAdded: [
    ({ role, conversationId }) => role === 'user' && rt.proactive.giveWay(conversationId),
    (message) => heedMessage(rt, message),
    (message) => rt.bodies.feedEmbodiedMessage(message),
  ],
  userMessageStored: [
    // What is said in a call is weighed when it has ended, and the user can see the question.
    ({ conversationId }, { mode }) => mode !== 'voice' && heedTone(rt, conversationId),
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
    () => rt.sentPersonas.heedRecords(),
  ],
  afterSettingsWrite: [
    // The app may close right after a save, and Android's notifier goes on with what it has heard by then.
    () => rt.androidDelivery.recordsWritten(),
    async () => rt.toy.heedRecords(),
    () => rt.sentPersonas.heedRecords(),
    async () => rt.morningCall.heedRecords(),
  ],
  recordsImported: async (leftovers) => (await import('#src/journal/backup/leftovers')).clearLeftovers(rt, leftovers),
  startSteps: [
    () => askOverOldWords(rt),
    () => rt.contextWindows.load(),
    () => rt.continuousRuntime.start(),
    () => rt.notifications.listenForTaps(),
    () => rt.notifications.watchQuestions(),
    () => rt.systemPush.listenForPushTaps(rt.offlinePush),
    () => rt.appLock.start(),
    () => rt.toy.start(),
    () => followPhoneZone(rt),
    () => rt.worldDays.endBrokenReflections(),
    () => rt.wallet.reconcile(),
    () => logFailure('[storage]', () => noteNewPhone(rt)),
    () => logFailure('[star-map]', rt.starMapStore.nameServers),
  ],
  delayedJobs: [
    { delay: 0, tag: '[android-proactive]', run: () => rt.androidDelivery.start() },
    { delay: 0, tag: '[notification]', run: () => renewReminderNotices(rt) },
    { delay: 0, tag: '[morning-call]', run: () => rt.morningCall.renewInBrowser() },
    { delay: 150, tag: '[storage] 内联媒体迁移失败，保持内联原样', run: () => rt.chatMedia.moveInlineMediaToFiles() },
    { delay: 200, tag: '[orphan-character-refs]', run: (loaded) => pruneOrphanCharacterRefs(rt, loaded) },
    { delay: 250, tag: '[world-system-startup]', run: () => rt.worldDays.runWorldSchedule() },
    { delay: 350, tag: '[world-chat-spark-startup]', run: () => rt.chatSparks.runWorldChatSparks() },
    { delay: 1500, tag: '[group-memory]', run: () => rt.groupReplyWorker.followAccount() },
    { delay: 1600, tag: '[minors]', run: () => readCards(rt) },
    { delay: 1800, tag: '[affection]', run: () => rt.ratings.start() },
    { delay: 5000, tag: '[heart-trace]', run: () => rt.heartTraces.start() },
    { delay: 20_000, tag: '[storage] 应急快照搬家失败，下次再试', run: () => rt.chatMedia.moveEmergencySnapshot() },
    {
      delay: 60_000,
      tag: '[storage] 没用的图片文件清理失败，下次再试',
      run: (loaded) => removeUnnamedMedia(rt, loaded),
    },
  ],
  pageShown: [
    // First of all: by that zone the others tell one day from the next.
    () => followPhoneZone(rt),
    () => rt.ratings.runDueAffectionRatings(),
    () => rt.heartTraces.runDueHeartTraces(),
    () => renewReminderNotices(rt),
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
    (roleId) => takeLeaveOfServer(rt, roleId),
  ],
  roleDeleted: [
    (roleId) => forgetDeletedRole(rt, roleId),
    (roleId) => rt.groupMemoryStore.forgetRole(roleId),
    (roleId) => rt.publicPersonas.forgetRole(roleId),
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
  rosterGrew: [() => readCards(rt), () => hasCompany(rt) && rt.ratings.runDueAffectionRatings()],
})
