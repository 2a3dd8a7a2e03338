import { normalizeProvider } from '#src/agent/model/provider-rules'
import type { ChatMessage } from '#src/agent/types'
import { allowsSelfLook } from '#src/journal/library/library-rules'
import { cutText, oneLine } from '#src/runtime/basics/text-rules'
import { logFailure } from '#src/runtime/log-failure'
import type { Runtime } from '#src/runtime/runtime'
import type { DesignImage, HomeDesignRequest } from '../types'
import { type HomeMarker, hasHomeMarkers, parseHomeMarkers, stripHomeMarkers } from './home-marker-rules'
import { addHomeNotice, type NewHomeNotice, pendingHomeNotices } from './home-notice-rules'
import { homeStatePrompt } from './home-prompt-rules'

const SCANNED_MESSAGES = 40
const SESSION = 'vemo-ear-widgets-design'

/**
 * What roles ask of the user's home on the iPhone, and what they are told of it. Elsewhere nothing comes in or goes out.
 *
 * A role asks with a marker in its reply. The save that follows collects it (`collect`) and tells the page
 * (`vemo-home-design`), where `HomeDesigner.drain` carries it out: a model makes the design, `applyDesign` puts it on
 * the home. What became of it, the role hears in its next prompt (`noteChange`, then `tell`).
 */
export interface HomeDesigns {
  /** Over the live data, before each save: the newest replies lose their markers, and what those ask for waits here. */
  collect(): void
  /** The same for a reply that was written anew; it may lie far behind the messages of other chats. */
  collectFromChat(roleId: string): void
  /** All that waits, in its order. It waits no longer. */
  take(): HomeDesignRequest[]
  /** The pictures that the role may use, by the codes that it knows. */
  images(roleId: string): DesignImage[]
  /** What a role is told of the home in a prompt. Once it has answered, it knows the news. */
  tell(roleId: string, userName: string): string
  /** False on other platforms, and when the role that it is for is gone. */
  noteChange(notice: NewHomeNotice): Promise<boolean>
  /** False when nothing is new. */
  setState(text: string): Promise<boolean>
  hasModel(): boolean
  ask(question: { system: string; prompt: string; signal?: AbortSignal; image?: string }): Promise<{ text: string }>
  forgetRole(roleId: string): void
}

/** Of one reply the last design counts, for each page the last background, and every step back. */
const wishesOf = (markers: HomeMarker[]): HomeMarker[] => {
  const matterOf = (marker: HomeMarker) => (marker.kind === 'bg' ? `bg ${marker.page}` : marker.kind)
  return markers.filter(
    (marker, at) =>
      marker.kind === 'undo' || !markers.slice(at + 1).some((later) => matterOf(later) === matterOf(marker)),
  )
}

export const createHomeDesigns = (rt: Runtime): HomeDesigns => {
  let queue: HomeDesignRequest[] = []
  const isHere = () => rt.phone.platform === 'ios'

  /** When each role's last prompt was written. */
  const toldAt = new Map<string, number>()

  /** A role knows what stood in the prompt of its reply. What came while it wrote, it hears the next time. */
  const markNoticesSeen = (replies: readonly ChatMessage[]) => {
    const settings = rt.records.settings()
    const newest = Math.max(0, ...(settings.homeNotices ?? []).map(({ at }) => at))
    const seen = { ...settings.homeNoticeSeen }
    for (const { characterId, createdAt } of replies) {
      const before = seen[characterId] ?? 0
      const told = toldAt.get(characterId) ?? 0
      if (before < newest && before < told && told <= createdAt) seen[characterId] = told
    }
    if (JSON.stringify(seen) === JSON.stringify(settings.homeNoticeSeen ?? {})) return
    settings.homeNoticeSeen = seen
    void logFailure('[home-design]', rt.records.persistSettings)
  }

  const requestsOf = ({ id, characterId, content, createdAt }: ChatMessage): HomeDesignRequest[] => {
    const role = rt.roles.findRole(characterId)
    if (!role) return []
    const by = {
      characterId,
      name: role.character.name.trim() || 'TA',
      messageId: id,
      at: createdAt || rt.phone.clock.now(),
    }
    return wishesOf(parseHomeMarkers(content)).map((wish) => ({ ...wish, ...by }))
  }

  const collectAmong = (messages: readonly ChatMessage[]) => {
    const replies = messages
      .slice(-SCANNED_MESSAGES)
      .filter(({ role, characterId }) => role === 'assistant' && characterId)
    markNoticesSeen(replies)
    const marked = new Set(replies.filter((reply) => !reply.homeDesignDone && hasHomeMarkers(reply.content)))
    if (!marked.size) return
    rt.messages.update(
      (message) => marked.has(message),
      ({ content, voiceFollowup }) => ({
        content: stripHomeMarkers(content),
        ...(voiceFollowup && { voiceFollowup: stripHomeMarkers(voiceFollowup) }),
        homeDesignDone: true,
      }),
    )
    // In their order, so that of two replies the newer has the last word.
    const requests = [...marked].flatMap(requestsOf)
    if (!requests.length) return
    queue.push(...requests)
    rt.phone.events.emit('vemo-home-design')
  }

  return {
    collect() {
      if (isHere()) collectAmong(rt.records.db().messages)
    },

    collectFromChat(roleId) {
      const chat = isHere() && rt.conversations.latestConversation(roleId)
      if (chat) collectAmong(rt.conversations.conversationMessages(chat.id))
    },

    take() {
      const taken = queue
      queue = []
      return taken
    },

    images(roleId) {
      const role = rt.roles.findRole(roleId)
      if (!role || !allowsSelfLook(role.character)) return []
      return rt.imageLibrary
        .roleLibraryImages(roleId)
        .map(({ code, image, note, source }) => ({ code, image, note, source }))
    },

    tell(roleId, userName) {
      const { homeState, homeNotices = [], homeNoticeSeen } = rt.records.settings()
      const now = rt.phone.clock.now()
      toldAt.set(roleId, now)
      const notices = pendingHomeNotices(homeNotices, { profileId: roleId, seenAt: homeNoticeSeen?.[roleId], now })
      return homeStatePrompt({ state: homeState?.text, notices, now, userName })
    },

    async noteChange(notice) {
      if (!isHere() || (notice.profileId && !rt.roles.findRole(notice.profileId))) return false
      const settings = rt.records.settings()
      settings.homeNotices = addHomeNotice(settings.homeNotices ?? [], notice, rt.phone.clock.now())
      await rt.records.persistSettings()
      return true
    },

    async setState(text) {
      const state = cutText(oneLine(text), 600)
      const settings = rt.records.settings()
      if (state === (settings.homeState?.text ?? '')) return false
      settings.homeState = { text: state, at: rt.phone.clock.now() }
      await rt.records.persistSettings()
      return true
    },

    hasModel() {
      const { provider } = rt.roles.activeRole() ?? rt.records.settings()
      const { apiKey, model } = normalizeProvider(provider, rt.phone.platform)
      return Boolean(apiKey && model)
    },

    async ask({ system, prompt, signal, image = '' }) {
      const picture = image.startsWith('data:image/') && { image }
      const { text } = await rt.models.askModel(system, [{ role: 'user', content: prompt, ...picture }], SESSION, {
        tools: false,
        signal,
      })
      return { text }
    },

    forgetRole(roleId) {
      const settings = rt.records.settings()
      queue = queue.filter(({ characterId }) => characterId !== roleId)
      settings.homeNotices = settings.homeNotices?.filter(({ profileId }) => profileId !== roleId)
      delete settings.homeNoticeSeen?.[roleId]
    },
  }
}
