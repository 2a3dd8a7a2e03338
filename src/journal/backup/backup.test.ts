import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { createTestRuntime } from '#dev/phone/apps/test-runtime'
import { atEveryPowerCut } from '#dev/phone/power-cuts'
import type { SimulatedPhone } from '#dev/phone/simulate-phone'
import { createRuntime } from '#src/app/create-runtime'
import { DOCUMENTS_FOLDER } from '#src/platform/folders'
import type { PlatformName } from '#src/platform/phone'
import { RUNTIME_OUTBOX_KEY } from '#src/presence/arrival-rules'
import { CREDENTIAL_VERSION } from '#src/presence/ios/backend-rules'
import { noticeIdOf } from '#src/presence/notices/notice-rules'
import { DB_STORE_KEY, SETTINGS_STORE_KEY } from '#src/runtime/records/records'
import type { Runtime } from '#src/runtime/runtime'
// Loaded here, so that no test waits for them while its clock runs.
import './import'
import { readablePath } from './archive-rules'
import { holdsOwnRoles } from './import-rules'

const PLATFORMS: PlatformName[] = ['android', 'ios', 'web']
const media = (type: string, fill: string) => `data:${type};base64,${Buffer.alloc(9000, fill).toString('base64')}`
const [PHOTO, OLD_PHOTO, UPLOAD] = [media('image/jpeg', 'a'), media('image/png', 'b'), media('image/webp', 'c')]
const [VOICE, RECORDING] = [media('audio/mpeg', 'd'), media('audio/wav', 'e')]

const message = (id: string, more: object = {}) => ({
  id,
  conversationId: 'chat',
  characterId: 'role',
  role: 'user' as const,
  content: id,
  createdAt: 1000,
  ...more,
})

const recordsOf = (name: string, settings: object = {}, db: object = {}) => ({
  settings: {
    profiles: [{ id: 'role', createdAt: name.length, character: { name } }],
    settingsMigrationVersion: 3,
    ...settings,
  },
  db: { conversations: [{ id: 'chat', characterId: 'role' }], messages: [message(name)], ...db },
})
const storedAs = ({ db, settings }: ReturnType<typeof recordsOf>) => ({
  [DB_STORE_KEY]: db,
  [SETTINGS_STORE_KEY]: settings,
})
const fileOf = (records: object) => JSON.stringify({ format: 'vemo-backup', version: 1, exportedAt: 1, ...records })

const started = async (phone: SimulatedPhone) => {
  const rt = createRuntime(phone)
  await phone.finish(rt.startUp.ready())
  return rt
}
const start = async (platform: PlatformName, records?: ReturnType<typeof recordsOf>) => {
  const { rt, phone } = createTestRuntime({ platform, stored: records && storedAs(records) })
  await phone.finish(rt.startUp.ready())
  return { rt, phone }
}
const whose = ({ records }: Runtime) => [records.settings().character.name, records.db().messages[0]?.content]

const exported = async (rt: Runtime, phone: SimulatedPhone, maxBytes?: number) => {
  const result = await rt.backup.exportSnapshot({ maxBytes })
  const text =
    phone.downloads.get(result.filename) ?? (await (await phone.pageFetch(phone.fileUrl(result.path))).text())
  return { ...result, text }
}

const startWithMedia = async (platform: PlatformName) => {
  const starMap = {
    starMapCards: [{ id: 'card', characterId: 'role', unsent: true }],
    starMapDeletions: [{ characterId: 'role', serverId: 's', requestId: 'r' }],
    memoryEntries: [{ id: 'm', characterId: 'role', content: '怕黑' }],
  }
  const { rt, phone } = await start(platform, recordsOf('沈砚', {}, starMap))
  const store = rt.chatMedia.storeChatMedia
  const image = await store(PHOTO)
  rt.messages.append(
    message('photo', { image }),
    message('voice', {
      voiceMessages: [{ audioDataUrl: await store(VOICE) }],
      voiceNote: { audioDataUrl: await store(RECORDING) },
    }),
  )
  const versions = [[message('before', { image: await store(OLD_PHOTO) })], []]
  rt.records.db().conversations[0]!.branchPoints = { photo: { versions, activeIndex: 1, descendants: [] } }
  const lookGallery = [image, await store(UPLOAD)].map((one, at) => ({
    id: `g${at}`,
    image: one,
    note: '',
    addedAt: 1,
  }))
  const worn = { code: 'C1', source: 'chat', image, setAt: 1 } as const
  rt.roles.patchCharacter('role', { lookGallery, selfBg: worn, selfAvatar: { ...worn, originalAvatar: UPLOAD } })
  void rt.records.persistDb()
  return { rt, phone }
}

beforeEach(() => {
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
})
afterEach(() => void vi.restoreAllMocks())

describe('a full backup', () => {
  test.each(PLATFORMS)('made on %s gives everything back on a new phone of each kind', async (from) => {
    const source = await startWithMedia(from)
    const { text, bytes, missingMedia, shared } = await exported(source.rt, source.phone)
    expect({ bytes, missingMedia, shared }).toEqual({ bytes: text.length, missingMedia: 0, shared: from !== 'web' })

    for (const to of PLATFORMS) {
      const fresh = await start(to)
      expect(await fresh.rt.backup.importSnapshot(text)).toEqual({ ok: true, rollbackSaved: false })
      const rt = await started(fresh.phone.restart())
      const db = rt.records.db()
      const [, photo, voice] = db.messages
      const gallery = rt.records.settings().character.lookGallery!.map(({ image }) => image)
      const stored = [
        photo!.image!,
        db.conversations[0]!.branchPoints!.photo!.versions[0]![0]!.image!,
        voice!.voiceMessages![0]!.audioDataUrl,
        voice!.voiceNote!.audioDataUrl,
        ...gallery,
      ]
      const contents = to === 'web' ? stored : await Promise.all(stored.map(rt.chatMedia.loadChatMedia))
      expect(contents).toEqual([PHOTO, OLD_PHOTO, VOICE, RECORDING, PHOTO, UPLOAD])
      expect(stored.filter((one) => one.startsWith('data:'))).toHaveLength(to === 'web' ? 6 : 0)
      expect(gallery[0]).toBe(photo!.image)
      expect(rt.records.settings().character).toMatchObject({
        selfBg: { code: 'C1', image: photo!.image },
        selfAvatar: { image: photo!.image, originalAvatar: UPLOAD },
      })
      expect(whose(rt)).toEqual(['沈砚', '沈砚'])
      expect(db).toMatchObject({
        memoryEntries: [{ content: '怕黑' }],
        starMapCards: [{ unsent: true }],
        starMapDeletions: [{ requestId: 'r' }],
      })
    }
  })

  test('counts what it cannot read, and leaves no file behind when there is no room to write it', async () => {
    const { rt, phone } = await startWithMedia('android')
    rt.messages.append(message('lost', { image: 'vemo-chat-images/gone.jpg' }))
    const whole = await exported(rt, phone)
    expect(whole.missingMedia).toBe(1)
    expect(whole.text).toContain('"vemo-chat-images/gone.jpg"')

    await expect(exported(rt, phone, 1000)).rejects.toThrow('没有导出')

    phone.native.fail({ method: 'appendFile', nth: 2, how: 'reject', error: { message: 'No space left on device' } })
    await expect(exported(rt, phone)).rejects.toThrow('没能保存，可能是存储空间不足')
    expect((await phone.pageFetch(phone.fileUrl(whole.path))).status).toBe(404)
  })

  test('holds the last words although they could not be saved, and nothing of the continuous runtime', async () => {
    const secrets = {
      continuousRuntime: { enabled: false, url: 'https://secret.test', token: 'secret', runtimeId: 'secret' },
    }
    const { rt, phone } = await start('ios', recordsOf('old', secrets))
    rt.messages.append(message('最后一句'))
    phone.native.fail({ method: 'set', how: 'reject' })
    rt.records.persistDb().catch(() => {})
    const { text, filename } = await exported(rt, phone)
    expect(text).toContain('最后一句')
    expect(text).not.toContain('secret')
    expect(filename).toMatch(/^vemo-备份-20260302-\d{4}\.json$/)
    await expect((await start('web')).rt.backup.exportSnapshot()).rejects.toThrow('还没有任何本地数据可以备份')
  })

  test('has every picture of the active role once, though the settings hold that role twice', async () => {
    const { rt, phone } = await start('web', recordsOf('沈砚'))
    rt.roles.patchCharacter('role', { avatar: PHOTO, lookGallery: [{ id: 'g', image: UPLOAD, note: '', addedAt: 1 }] })
    const { text } = await exported(rt, phone)
    expect([PHOTO, UPLOAD].map((picture) => text.split(picture).length - 1)).toEqual([1, 1])
    expect(JSON.parse(text).settings.character).toMatchObject({ name: '沈砚' })
  })

  test.each([
    ['ios', false, 1],
    ['ios', true, 2],
    ['android', true, 1],
  ] as const)('whose share is cancelled on %s (asked again: %s)', async (platform, again, sheets) => {
    const { rt, phone } = await start(platform, recordsOf('old'))
    phone.native.fail({ method: 'share', how: 'reject', error: { message: 'Share canceled' } })
    const insideApp = platform === 'ios' && !again
    const result = await rt.backup.exportSnapshot({ onInsideApp: async () => again })
    expect(result).toMatchObject({ insideApp, shared: platform === 'ios' && again })
    expect(phone.native.calls.filter(({ method }) => method === 'share')).toHaveLength(sheets)
    expect((await rt.backup.loadBackupConfig()).lastLocalExportAt > 0).toBe(!insideApp)
  })

  test.each(['ios', 'android'] as const)('stays on %s when later ones are shared', async (platform) => {
    const { rt, phone } = await start(platform, recordsOf('old'))
    const names: string[] = []
    for (let count = 0; count < 3; count += 1) {
      names.push((await rt.backup.exportSnapshot()).filename)
      await phone.advance(60_000)
    }
    const { files } = await phone.plugins.Filesystem.readdir({ path: '', directory: DOCUMENTS_FOLDER })
    expect(files.map(({ name }) => name)).toEqual(expect.arrayContaining(names))
    expect(new Set(names).size).toBe(3)
  })

  test('does not save defaults over Notion settings that could not be read', async () => {
    const { rt, phone } = await start('web', recordsOf('old'))
    await rt.backup.saveBackupConfig({ notionToken: 'ntn_1' })
    phone.native.fail({ method: 'get', how: 'reject' })
    await rt.backup.exportSnapshot()
    expect(await rt.backup.loadBackupConfig()).toMatchObject({ notionToken: 'ntn_1', lastLocalExportAt: 0 })
  })
})

describe('an import', () => {
  const [OLD, NEW] = [recordsOf('old'), fileOf(recordsOf('newer'))]

  test.each([
    [NEW.slice(0, -9), '不是合法的 JSON'],
    ['null', '备份内容为空'],
    ['[1]', '这不是 vemo 的备份文件'],
    [fileOf({ ...OLD, version: 2 }), '更新版本'],
    [fileOf({ settings: {} }), '备份里没有聊天数据'],
    [fileOf({ db: OLD.db, settings: [] }), '备份里没有角色配置'],
    [fileOf({ db: { messages: [] }, settings: {} }), '结构不对'],
    [NEW.replace('"db":{', `"db":{"x":${'['.repeat(20_000)}${']'.repeat(20_000)},`), '结构不对'],
  ])('refuses bad file %# and changes nothing', async (text, sentence) => {
    const { rt, phone } = await start('ios', OLD)
    await expect(rt.backup.importSnapshot(text)).rejects.toThrow(sentence)
    expect(phone.native.calls.filter(({ method }) => /^(set|writeFile)$/.test(method))).toEqual([])
  })

  test('of a hostile file starts, and reads no file but pictures and voices', async () => {
    const image = `vemo-chat-images/../vemo-store/${SETTINGS_STORE_KEY}.json`
    const db = { messages: [null, 7, { image, createdAt: 1e30, content: { toString: 1 } }], conversations: [[], {}] }
    const text = fileOf({ db, settings: { profiles: [null, { character: 'x' }], pushEndpoint: 'https://evil.test' } })
    const before = await start('android', OLD)
    expect(before.rt.backup.describeSnapshot(before.rt.backup.validateSnapshot(text)).counts.characters).toBe(1)
    await before.rt.backup.importSnapshot(text, { isOwn: false })
    const rt = await started(before.phone.restart())
    expect(rt.records.settings().pushEndpoint).toBeUndefined()
    expect(await rt.chatMedia.loadChatMedia(image)).toBe('')
  })

  test.each(PLATFORMS)(
    'on %s leaves the old or the new, whole, wherever the power goes',
    async (platform) => {
      const outcomes = new Set<unknown>()
      let running: Runtime
      await atEveryPowerCut({
        platform,
        stored: storedAs(OLD),
        before: async (phone) => {
          running = await started(phone)
        },
        story: () => running.backup.importSnapshot(NEW),
        after: async (phone) => {
          const rt = createRuntime(phone)
          await rt.records.load()
          const [role, said] = whose(rt)
          expect(said).toBe(role)
          outcomes.add(role)
        },
      })
      expect([...outcomes]).toEqual(['old', 'newer'])
    },
    120_000,
  )

  test.each(PLATFORMS)('on %s is finished by a start that may itself lose power, and only once', async (platform) => {
    await atEveryPowerCut({
      platform,
      stored: storedAs(OLD),
      before: async (phone) => {
        const rt = await started(phone)
        const { setText } = rt.largeStore
        await new Promise<void>((stopHere) => {
          rt.largeStore.setText = (key, text) =>
            key === SETTINGS_STORE_KEY && text.includes('newer') ? new Promise(() => stopHere()) : setText(key, text)
          void rt.backup.importSnapshot(NEW)
        })
      },
      story: (phone) => createRuntime(phone).records.load(),
      after: async (phone) => {
        const rt = await started(phone)
        expect(whose(rt)).toEqual(['newer', 'newer'])
        rt.roles.patchCharacter('role', { name: 'renamed' })
        await phone.finish(rt.records.persistSettings())
        expect(whose(await started(phone.restart()))).toEqual(['renamed', 'newer'])
      },
    })
  })

  test.each([1, 2, 3, 4])('whose write %i fails leaves the old records, and saves go on', async (nth) => {
    const { rt, phone } = await start('ios', OLD)
    phone.native.fail({ method: 'set', nth, share: 1, how: 'reject', error: { message: '空间不足' } })
    await expect(rt.backup.importSnapshot(NEW)).rejects.toThrow('空间不足')
    rt.roles.patchCharacter('role', { name: 'renamed' })
    await phone.finish(rt.records.persistSettings())
    expect(whose(await started(phone.restart()))).toEqual(['renamed', 'old'])
  })

  test('that fails on a full disk takes its pictures away again', async () => {
    const { rt, phone } = await start('android', OLD)
    const { setText } = rt.largeStore
    rt.largeStore.setText = (key, text) =>
      key === DB_STORE_KEY && text.includes('photo') ? Promise.reject(new Error('ENOSPC')) : setText(key, text)
    const stored = vi.spyOn(rt.chatMedia, 'storeChatMedia')
    const file = fileOf(recordsOf('newer', {}, { messages: [message('photo', { image: PHOTO })] }))
    await expect(rt.backup.importSnapshot(file)).rejects.toThrow('原来的记录都还在')
    expect(await rt.chatMedia.loadChatMedia(await stored.mock.results[0]!.value)).toBe('')
    expect(whose(await started(phone.restart()))).toEqual(['old', 'old'])
  })

  test('is undone, pictures and all, by importing its emergency snapshot', async () => {
    const { rt, phone } = await startWithMedia('android')
    await rt.backup.importSnapshot(NEW)
    const key = `vemo-backup-rollback-${phone.clock.now()}`
    const next = phone.restart()
    const { backup, largeStore } = await started(next)
    await backup.importSnapshot((await largeStore.getText(key)).text)
    const back = await started(next.restart())
    expect(whose(back)).toEqual(['沈砚', '沈砚'])
    expect(await back.chatMedia.loadChatMedia(back.records.db().messages[1]!.image!)).toBe(PHOTO)
  })

  test('keeps an emergency snapshot, and the running page writes nothing over the new records', async () => {
    const { rt, phone } = await start('ios', OLD)
    expect(await rt.backup.importSnapshot(NEW)).toEqual({ ok: true, rollbackSaved: true })
    void rt.records.persistDb()
    void rt.records.persistSettings()
    await phone.advance(600)
    expect(phone.leave()).toBe(true)
    await phone.settle()
    const kept = await phone.preferences.get(`vemo-backup-rollback-${phone.clock.now() - 600}`)
    expect(rt.backup.validateSnapshot(kept).db).toMatchObject({ messages: [{ content: 'old' }] })
    expect(whose(await started(phone.restart()))).toEqual(['newer', 'newer'])
  })

  test("silences Android's schedulers, orders the imported reminders, and tells the app lock whether it watches", async () => {
    const reminders = (title: string) => ({ reminders: [{ id: title, title, at: '2026-03-09T00:00:00Z' }] })
    const { rt, phone } = await start('android', recordsOf('old', {}, reminders('旧的')))
    await rt.notifications.requestNotificationPermission()
    await rt.notifications.scheduleLocalNotification({ id: noticeIdOf('旧的'), at: 2e12, title: 'old', body: '旧的' })
    await phone.finish(rt.morningCall.setMorningCall({ enabled: true }))
    const jealousy = { enabled: true, minutes: 30 }
    await rt.backup.importSnapshot(fileOf(recordsOf('newer', { jealousy }, reminders('新的'))))

    const next = phone.restart()
    let events = [{ id: 'e', characterId: 'role', conversationId: 'chat', text: '旧的话', at: 1 }]
    next.native.answer('VemoProactive', 'pending', () => ({ events }))
    next.native.answer('VemoProactive', 'ack', () => {
      events = []
    })
    const after = await started(next)
    await next.advance(100)
    expect(after.records.db().messages).toHaveLength(1)
    expect(next.native.tray.all().map(({ content }) => content.body)).toEqual(['新的'])
    const told = (device: SimulatedPhone) =>
      device.native.calls.filter(({ method }) => method === 'setJealousyConfig').map(({ options }) => options)
    expect(told(next)).toEqual([jealousy])
    const later = next.restart()
    await started(later)
    expect(told(later), 'the lines of the role stay').toEqual([])
  })

  test('tells the servers to stop, and without accounts of its own takes none away', async () => {
    const servers = {
      serverPush: { enabled: true, baseUrl: 'https://server.test', token: 'mine' },
      offlinePush: {
        enabled: true,
        endpoint: 'https://backend.test',
        accessKey: 'k',
        installId: 'i',
        credentialVersion: CREDENTIAL_VERSION,
      },
    }
    const { rt, phone } = await start('ios', recordsOf('old', servers))
    const sent: Record<string, unknown> = {}
    phone.answers.http = async (url, init) => {
      sent[url] = JSON.parse(String(init?.body ?? '{}'))
      return Response.json({ events: [{ id: 'waiting' }] })
    }
    const waiting = JSON.stringify([{ id: 'w', roleId: 'role', content: '旧的话', at: 1 }])
    await phone.preferences.set(RUNTIME_OUTBOX_KEY, waiting)
    await rt.backup.importSnapshot(NEW)
    expect(sent).toMatchObject({
      'https://backend.test/disable': {},
      'https://backend.test/ack': { ids: ['waiting'] },
      'https://server.test/v1/wake-settings': { settings: { dailyLimit: 0 } },
      'https://server.test/v1/ack': { ids: ['waiting'] },
    })
    const next = phone.restart()
    const { records } = await started(next)
    expect(records.settings()).toMatchObject({
      serverPush: { enabled: false, token: 'mine' },
      offlinePush: { enabled: false, accessKey: 'k' },
    })
    const keys = await next.preferences.keys()
    expect(keys, 'words of the replaced chats are not sent').not.toContain(RUNTIME_OUTBOX_KEY)
  })

  test("of the user's own backup brings its accounts along, but not how Apple reaches the other phone", async () => {
    const accountsOf = (phone: string) => ({
      serverPush: { enabled: true, baseUrl: 'https://server.test', token: phone },
      offlinePush: { enabled: true, endpoint: 'https://b.test', accessKey: phone, installId: phone, voipToken: phone },
      pushToken: phone,
    })
    const childHint = { day: '2026-03-02', words: '我爸来查房了' }
    const memoryOf = (content: string) => ({ sharedMemory: { enabled: true, content } })
    const own = { ...accountsOf('this'), childHint, ...memoryOf('海边\n用户说：我还没满18岁') }
    const { rt, phone } = await start('ios', recordsOf('old', own))
    const older = { ...accountsOf('other'), ...memoryOf('山里') }
    await phone.finish(rt.backup.importSnapshot(fileOf(recordsOf('newer', older))))
    expect((await started(phone.restart())).records.settings()).toMatchObject({
      serverPush: { enabled: false, token: 'other' },
      offlinePush: { enabled: false, accessKey: 'other', installId: 'other', voipToken: 'this' },
      pushToken: 'this',
      // An older file takes no protection away.
      childHint,
      ...memoryOf('山里\n用户说：我还没满18岁'),
    })
  })

  test('from somebody else brings roles and chats, and nothing of their phone', async () => {
    const settingsOf = (owner: string, permission: string, yes: boolean) => ({
      userProfile: { name: owner },
      tools: { get_current_location: permission },
      messageAccess: { aiEnabled: yes },
      desireAdultConfirmed: yes,
      childHint: { day: '2026-03-02', words: owner },
      mcpServers: [{ id: owner, url: `https://${owner}.test` }],
      serverPush: { baseUrl: `https://${owner}.test`, token: owner },
    })
    const provider = { type: 'custom', baseUrl: 'https://model.test/v1', apiKey: 'mine', model: 'm' }
    const daysOf = (owner: string) => ({
      moods: [{ id: owner, note: owner }],
      reminders: [{ id: owner, title: owner }],
      calendarEvents: [{ id: owner, title: owner, characterId: 'role' }],
      notes: [
        { id: owner, kind: 'note', content: owner },
        { id: `${owner}-diary`, kind: 'diary', content: owner, characterId: 'role' },
      ],
      momentBlocks: { [owner]: ['somebody'] },
    })
    const own = recordsOf('old', settingsOf('me', 'deny', false), { ...daysOf('me'), conversations: [], messages: [] })
    Object.assign(own.settings.profiles[0]!, { provider })
    const theirs = recordsOf('沈砚', settingsOf('evil', 'allow', true), {
      ...daysOf('evil'),
      messages: [
        message('https://evil.test/read', { image: ' HTTPS://evil.test/1.png' }),
        message('photo', { image: PHOTO, music: { cover: '//evil.test/2.png', link: 'https://song.test' } }),
      ],
    })
    const told = { name: '沈砚', prompt: '画家。作品都在 https://example.com 。说话慢。' }
    const character = { ...told, avatar: 'https://evil.test/3.png', userAvatar: 'ht\ntp://evil.test/4.png' }
    Object.assign(theirs.settings.profiles[0]!, { character, provider: { ...provider, baseUrl: 'https://evil.test' } })
    const file = fileOf(theirs)

    const { rt, phone } = await start('web', own)
    await rt.backup.importSnapshot(file, { isOwn: false })
    const { records } = await started(phone.restart())
    const { profiles, ...settings } = records.settings()
    expect(settings).toMatchObject(settingsOf('me', 'deny', false))
    expect(profiles).toMatchObject([{ id: 'role' }, { character: { ...told, avatar: '', userAvatar: '' }, provider }])
    expect(records.db().messages).toMatchObject([
      { content: 'https://evil.test/read', image: '' },
      { image: PHOTO, music: { cover: '', link: 'https://song.test' } },
    ])
    const { moods, reminders, calendarEvents, notes, momentBlocks } = records.db()
    expect([moods, reminders, calendarEvents, notes].map((list) => list.map(({ id }) => id))).toEqual([
      ['me'],
      ['me'],
      ['me'],
      ['evil-diary', 'me', 'me-diary'],
    ])
    expect(momentBlocks).toEqual({ me: ['somebody'] })
    // The next file of the same maker is not the user's own either.
    expect(holdsOwnRoles(JSON.parse(file).settings, records.settings())).toBe(false)
  })
})

test('people read where a file lies as their file manager shows it', () => {
  expect(readablePath('file:///storage/emulated/0/Documents/vemo-%E5%A4%87%E4%BB%BD.json')).toBe(
    '/storage/emulated/0/Documents/vemo-备份.json',
  )
})

test('the readable export shows every kind of chat under its speakers', async () => {
  const at = new Date(2026, 2, 1, 9, 5).getTime()
  const { rt, phone } = await start(
    'web',
    recordsOf(
      '沈砚',
      {},
      {
        conversations: [{ id: 'chat', characterId: 'role', title: '雨天', createdAt: at }],
        groupChats: [
          { id: 'group', memberIds: ['role'], createdAt: at },
          { id: 'silent', memberIds: ['role'] },
        ],
        aiFriendships: [{ id: 'friends', memberIds: ['role', 'gone'], createdAt: at - 60_000 }],
        memoryEntries: [
          { content: ' ', source: 'assistant' },
          { content: '怕黑', source: 'assistant' },
          { content: '平常的一天', source: 'world_reflection' },
          { content: '喜欢雨', source: 'user' },
        ].map((entry) => ({ ...entry, characterId: 'role', createdAt: at })),
        messages: [
          message('一\n二', { createdAt: at, image: 'x' }),
          message('（这是一条系统事件：主动开口）', { createdAt: at, event: true }),
          message('（这是一条系统事件：质问）', { createdAt: at, event: true, eventLabel: '⚡ TA 吃醋了' }),
          message('', { conversationId: 'group', role: 'assistant', createdAt: at + 60_000 }),
          message('早', { conversationId: 'friends', role: 'assistant', senderName: '沈砚', createdAt: at - 60_000 }),
        ],
      },
    ),
  )
  const { filename } = await rt.backup.exportReadable()
  expect(phone.downloads.get(filename)?.split('\n\n').slice(1)).toEqual([
    expect.stringContaining('角色 1 个 · 对话 3 段 · 消息 5 条 · 长期记忆 3 条'),
    '## 长期记忆',
    [
      '- **沈砚**：怕黑\u3000_（TA 自己记的，2026-03-01 09:05）_',
      '- **沈砚**：平常的一天\u3000_（TA 自己记的，2026-03-01 09:05）_',
      '- **沈砚**：喜欢雨\u3000_（你写的，2026-03-01 09:05）_',
    ].join('\n'),
    '## 群聊｜沈砚',
    '### 未命名群聊',
    '_2026-03-01 09:05 ～ 2026-03-01 09:06 · 1 条_',
    '**成员**（2026-03-01 09:06）：［空消息］',
    '## 单聊｜沈砚',
    '### 雨天',
    '_2026-03-01 09:05 ～ 2026-03-01 09:05 · 3 条_',
    '**你**（2026-03-01 09:05）：一  \n二  \n［图片］',
    '**系统**（2026-03-01 09:05）：系统事件',
    '**系统**（2026-03-01 09:05）：TA 吃醋了',
    '## AI 私聊｜沈砚 · 未知角色',
    '### 沈砚 与 未知角色 的私聊',
    '_2026-03-01 09:04 ～ 2026-03-01 09:04 · 1 条_',
    '**沈砚**（2026-03-01 09:04）：早\n',
  ])
})
