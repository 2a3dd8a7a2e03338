const voice = { audioDataUrl: 'a.mp3', transcript: '晚安' }
const said = { id: 'x', content: '下雨了' }
const transfer = { id: 't', amount: 5, status: 'pending' }
const extras = { image: 'a.png', thinking: '嗯', usage: { tin: 1 }, transfer, voiceMessages: [voice], music: {} }
const change = { id: 'x', reason: '想你', changes: [{ key: 'longing' }] }
const character = {
  name: '林',
  signature: '在',
  blockedIds: ['su'],
  savedStickers: ['a.png'],
  pinnedNotes: [said],
  phoneDiary: [said],
  shopCart: { tea: 1 },
  userAffection: { history: [{ id: 'x', reason: '好' }] },
  emotionState: { values: { longing: 3 }, history: [change] },
}

/** Only what makes each kind of record appear: the first start fills in the rest. */
export const everyKindOfRecord = {
  settings: {
    settingsMigrationVersion: 3,
    profiles: [{ id: 'lin', character }],
    relationships: [{ id: 'x', left: '林', type: '邻居', right: '苏' }],
    mcpServers: [{}],
    favoriteSongs: [{}],
    periodTracker: { shareWithAi: true, logs: [{ id: 'x', startDate: '2026-01-02' }] },
    fromTheFuture: { kept: true },
  },
  db: {
    conversations: [{ id: 'x', branchPoints: { __root__: { versions: [[said]], descendants: [{}] } } }],
    messages: [
      { ...said, ...extras, conversationId: 'x', voiceNote: {}, journal: { date: '2026-01-02' }, fromTheFuture: 1 },
    ],
    groupChats: [{ memberIds: ['lin'], memberJoinedAt: { lin: 1 } }],
    moments: [{ authorId: 'user', likes: ['lin'], comments: [{ ...said, authorId: 'lin' }], server: {} }],
    games: [{ type: 'gomoku', recentMoves: [{}] }],
    aiFriendships: [{ memberIds: ['lin'] }],
    worldSystem: {
      events: [{}],
      timelines: [{ entries: [{ title: '散步' }], reflection: { text: '想你' } }],
      writtenDays: [{}],
      notificationDeliveries: [{}],
      relationshipDailyActivities: [{}],
    },
    ...Object.fromEntries(
      `memoryEntries starMapCards starMapToolCalls starMapDeletions moods anniversaries notes reminders calendarEvents
      relationshipImprints relationshipQuestions shopProducts mapPlaces`
        .split(/\s+/)
        .map((list) => [list, [{}]]),
    ),
  },
}
