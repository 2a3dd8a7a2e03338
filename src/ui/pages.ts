import type { ChatTurnResult } from '#src/agent/types'
import type { UnreadSummary } from '#src/chat/message-count-rules'
import type { ChatPosting } from '#src/chat/types'
import type { VemoImageLibrary, VemoJournal } from '#src/journal/types'
import type { ProactiveResult } from '#src/presence/types'
import type { EmotionChange } from '#src/relations/types'
import type { HomeChat } from '#src/shell/home-chat-rules'
import type { VemoCityMap, VemoCitySocial } from '#src/town/types'
import type { CloudSource, ReplyReader, SpeechSource, VoiceNoteChat } from '#src/voice/types'
import type { WidgetKind } from '#src/widgets/types'
import type { VemoThemeBg } from './pictures/theme-bg'

export type HomePage = 'home-ear' | 'home-touch' | 'home-settings' | 'home-roster'

/**
 * What screens ask of one another, feature by feature. Each feature fills its own lines before any
 * screen starts.
 */
export interface Pages {
  // The shell
  goHome(): void
  goChat(): void
  /** The first tab of the home, at once and from wherever the person is. */
  goToEar(): void
  /** The roster, likewise. */
  goToRoster(): void
  switchHomeTab(page: HomePage): void
  activeHomePage(): string | undefined
  openFullSettings(unfolded?: 'appearance'): void
  /** The chats that the home lists, as of its last refresh: the pinned group first. */
  homeChats(): HomeChat[]
  openHomeChat(chat: HomeChat): Promise<void>
  /** The page of all those chats; on the iPhone. */
  openRecentChats(): void
  refreshVemoHome(): void
  refreshConversationList(): Promise<void>
  refreshUnreadBadges(): void
  refreshSettingsHub(): Promise<void>
  refreshMoodCard(): Promise<void>
  refreshDiaryCard(): Promise<void>
  /** In a browser; a phone would ask for its calendar. Never fails. */
  refreshCalendarCard(): Promise<void>
  /** A chat has opened: on Android the first one asks whether the user is an adult, unless that is settled. */
  askAdultOnce(): void

  // Looks
  /** The browser's own bars take the colour of the page. */
  showThemeColor(): void
  /** Another page of the home, a panel or the chat is in front: so is its picture. */
  refreshHomeBgLayers(): void
  /** The iPhone's home pictures, from the time the boot screen goes. */
  themeBackgrounds(): VemoThemeBg | undefined
  /** The settings have opened, perhaps with 外观 unfolded. */
  drawLookSettings(): void
  /** The home's chats or its tab have changed. Does nothing while the floral home is off. */
  refreshFloralHome(): void

  // The widget home; on the iPhone
  /** What widgets of these kinds show has changed; without a kind, perhaps all of it. */
  refreshWidgets(...kinds: Exclude<WidgetKind, 'photo'>[]): void
  /** The home has listed its chats and counted what is unread. */
  showUnreadOnWidgets(unread: UnreadSummary): void

  // The chat
  /**
   * Shows a chat at its newest message, or at the one that is asked for, where it says those words. `byItself`: no
   * person opens it. `tapped`: a notification leads there. Never fails.
   */
  openConversation(
    conversationId: string,
    options?: { messageId?: string; words?: string; byItself?: boolean; tapped?: boolean },
  ): Promise<void>
  /** Brings the open chat up to date after something has changed it. Never fails. */
  reloadOpenConversation(): void
  /** The chat page with no conversation yet; the first message makes it. */
  newChat(): void
  /** The chat page as it was left. */
  continueChat(): Promise<void>
  /** Null while a new chat is still empty. */
  openConversationId(): string | null
  /** What the user says elsewhere goes into this conversation: the chat page takes it, and stays where it is. */
  followConversation(conversationId: string): void
  /** A conversation was deleted: the chat page lets go of it. */
  conversationDeleted(conversationId: string): void
  /** Messages have come into these chats by themselves: the list and the open chat show them. Never fails. */
  showArrivals(conversationIds: string[]): Promise<void>
  /** For a screen that shows the reply itself. Fails while a role replies or a call runs. */
  sayInChat(posting: ChatPosting): Promise<ChatTurnResult>
  /** Sends a picture of the active role's library. `done` hears when it is in the chat. A failure is told. */
  sendLibraryPicture(imageId: string, done?: () => void): Promise<ChatTurnResult>
  /** The user or a role is in the middle of a message: nothing may take the chat page by itself. */
  chatIsBusy(): boolean
  replyInFlight(): boolean
  /** In any chat, also in one that the page does not show. */
  rolesAreWriting(): boolean
  /** The chat that is open now, for a note that will be ready later, or that one. Fails when that one is gone. */
  chatForVoiceNote(conversationId?: string): VoiceNoteChat
  /** At the start: goes back to the chat that was open, or to the home. */
  restoreLastChat(): Promise<void>
  refreshRoleHeader(): void
  /** What is unread in the chats of the home's list, by their ids. */
  showBackCount(counts: Record<string, number>): void
  /** The chat page has come and is laid out. */
  chatShown(): void
  /** Scrolls gently to the newest message. */
  glideChatToEnd(): void
  /** The home is about to come. */
  chatLeft(): void
  /** Who is in the open chat, and what can be set for it. */
  openChatInfo(): Promise<void>
  /** Finds words in the chats with the active role. */
  openMessageSearch(): Promise<void>
  /** The messages that the user has pinned, role by role. */
  openPinnedNotes(): Promise<void>

  // The agent
  /** The form of the active role, at its top or where its model is chosen. `left` hears that it was not saved. */
  openRoleConfig(part?: 'model', left?: () => unknown): Promise<void>
  /** What roles may do, and the MCP servers. */
  openToolConfig(): Promise<void>

  /** Lets a role, else the active one, speak first. Null when that fails, or while another such reply is written. */
  runProactiveReply(instruction: string, label?: string, roleId?: string): Promise<ProactiveResult | null>
  showGuardToast(name: string, avatar: string, sub: string, text: string): Promise<void>

  // Voice
  /** Another role is the active one: its voice speaks from now on. Never fails. */
  reloadVoiceSource(): Promise<void>
  /** The phone apps dial the active role; the web opens the walkie. Never fails. */
  callActiveRole(): Promise<void>
  /** The user has taken the morning call on Android's own screen. */
  connectMorningCall(): Promise<void>
  /** Talking without a call, hands-free at once when live. False where the device cannot listen. */
  openWalkie(live?: boolean): Promise<boolean>
  /** From the bubble back to the call screen. */
  returnToCall(): Promise<void>
  /** On Android, over a game that is played during a talk. */
  openCallGameChat(): Promise<void>
  /** On the iPhone: the record player, at that song where one is named. Never fails. */
  openListenTogether(trackId?: string): Promise<void>
  /** The same with the form for a new song over it. */
  shareNewSong(): Promise<void>
  /** The hub's list. Never fails. */
  renderFavoriteSongs(): Promise<void>
  openVoiceSettings(): Promise<void>
  /** What the active role speaks with, and through which service it can send voice messages. */
  voiceSources(): { ttsSource: SpeechSource; voiceMessageSource: CloudSource | '' }
  /** For the reply that is about to come; null when it is not to be read. */
  readReplyAloud(): ReplyReader | null
  stopReadingAloud(): void
  /** The microphone closes; what was said is still written into the text box. */
  stopDictation(): void
  /** Nothing more of a dictation is written. */
  dropDictation(): void
  /** The picture behind the active role's calls. Both say when they are done. */
  saveCallWallpaper(file: File): Promise<void>
  resetCallWallpaper(): Promise<void>

  // The journal; in the phone apps
  openJournal: VemoJournal['open']
  openJournalTarget: VemoJournal['openTarget']
  openImageLibrary: VemoImageLibrary['open']
  /** A picture that a role wears, large; on the iPhone. Never fails. */
  openLookPreview(image: string, caption: string): Promise<void>

  // Relations
  /** The night sky of the active role and the user; on Android. */
  openStarMap(): Promise<void>
  openAiAffection(): Promise<void>
  openBlockedCharacters(): Promise<void>
  openUserAffection(): Promise<void>
  /** With changes: the card shows itself because they have just happened. */
  openEmotionCard(changes?: EmotionChange[]): Promise<void>
  openDesirePanel(): Promise<void>
  openGomoku(inCall?: boolean): Promise<void>
  openImprint(inCall?: boolean): Promise<void>
  /** What the active role remembers. */
  openMemoryList(): Promise<void>
  openUserProfileEditor(): Promise<void>
  openRelationships(): Promise<void>
  openSharedMemory(): Promise<void>
  openRemarks(): Promise<void>

  // Company
  /** The groups in the roster. */
  refreshGroupList(): void
  openGroupCreate(): Promise<void>
  openGroupChat(groupId: string): Promise<void>
  /** The user's name, picture and public id on the companion server; on Android. */
  openSocialProfile(): Promise<void>
  /** Android only. */
  openGroupMemory(): Promise<void>
  /** The moments of that role; without one, everyone's. */
  openMomentsPage(roleId?: string): Promise<void>

  // A role's life
  /** How the active role lives. The words stand beside the button that saves. */
  openWorldPage(words?: string): Promise<void>
  /** The days of the active role. */
  openWorldArchive(): Promise<void>

  // The town; in the phone apps
  openTown: VemoCityMap['open']
  openTownScenes: VemoCitySocial['open']

  // A role's phone
  /** Loads the phone ahead of the tap that opens it, while roles have phones. */
  prepareRolePhone(): void
  /** At its lock, unless that is skipped. Never fails. */
  openRolePhone(roleId: string, options?: { skipLock?: boolean }): Promise<void>
  /** Spends one of the day's peeks; the role notices. Never fails. */
  peekRolePhone(roleId: string): Promise<void>
  /** The heart traces of that role, else of the active one. */
  openHeartTraces(roleId?: string): Promise<void>
}

export const pages = {} as Pages
