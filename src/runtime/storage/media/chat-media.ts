import { picturesInSight } from '#src/agent/history/history-window-rules'
import type { CallMessage, ChatMessage, VoiceMessage } from '#src/agent/types'
import { DATA_FOLDER } from '#src/platform/folders'
import { randomBase36 } from '../../ids'
import type { Runtime } from '../../runtime'
import {
  CHAT_MEDIA_DIR,
  isAudioDataUrl,
  isImageDataUrl,
  isLongImage,
  isMediaPath,
  mediaExtension,
  mediaTypeOf,
} from './media-rules'

const EMERGENCY_SNAPSHOT = 'vemo-backup-rollback-'

/** Pictures and voices of messages, pictures of posts and places: files in the phone apps, data URLs on the web. */
export interface ChatMedia {
  /** A stored path, or the value unchanged where it stays inline. */
  storeChatMedia(value: string): Promise<string>
  /** The data URL behind a stored path; empty when it cannot be read. */
  loadChatMedia(path: string): Promise<string>
  /** An address the page can show; empty when there is none. */
  resolveChatImageUrl(path: string): Promise<string>
  /** Adds the last pictures, as far as they are in sight. */
  inlineLastImage(messages: CallMessage[]): Promise<CallMessage[]>
  /** Moves what old versions kept inside the records, and saves them then. */
  moveInlineMediaToFiles(): Promise<void>
  /** Moves one snapshot that an import left in the preferences. */
  moveEmergencySnapshot(): Promise<void>
}

/** The pictures and voices that the message carries itself. */
const inlineMediaOf = ({ image = '', voiceMessage, voiceMessages = [] }: ChatMessage): string[] => [
  ...(isLongImage(image) ? [image] : []),
  ...[voiceMessage, ...voiceMessages].map((voice) => voice?.audioDataUrl ?? '').filter(isAudioDataUrl),
]

const withPaths = (
  { image, voiceMessage, voiceMessages }: ChatMessage,
  paths: Map<string, string>,
): Partial<ChatMessage> => {
  const moved = (voice: VoiceMessage) => ({
    ...voice,
    audioDataUrl: paths.get(voice.audioDataUrl) ?? voice.audioDataUrl,
  })
  return {
    ...(image && { image: paths.get(image) ?? image }),
    ...(voiceMessage && { voiceMessage: moved(voiceMessage) }),
    ...(voiceMessages && { voiceMessages: voiceMessages.map(moved) }),
  }
}

const hasMedia = ({ image, voiceMessage, voiceMessages }: ChatMessage): boolean =>
  Boolean(image || voiceMessage || voiceMessages?.length)

export const createChatMedia = (rt: Runtime): ChatMedia => {
  const urls = new Map<string, string>()
  const inPhoneApp = () => rt.phone.platform !== 'web'

  const storeChatMedia = async (value: string): Promise<string> => {
    const [start, header] = (inPhoneApp() && /^data:((?:image|audio)\/[^,]*);base64,/.exec(value)) || []
    if (!start || !header) return value
    const name = `media_${rt.phone.clock.now()}_${randomBase36(rt.phone.random)}.${mediaExtension(header)}`
    const path = `${CHAT_MEDIA_DIR}/${name}`
    try {
      await rt.largeStore.writeLargeFile({ path, data: value.slice(start.length), directory: DATA_FOLDER })
      return path
    } catch (error) {
      console.error('[storage] 聊天媒体转文件失败，退回 base64 内联', error)
      return value
    }
  }

  const loadChatMedia = async (path: string): Promise<string> => {
    if (!path || isImageDataUrl(path)) return path
    if (!inPhoneApp() || !isMediaPath(path)) return ''
    try {
      const { data } = await rt.phone.plugins.Filesystem.readFile({ path, directory: DATA_FOLDER })
      return `data:${mediaTypeOf(path)};base64,${data}`
    } catch (error) {
      console.error('[storage] 读取聊天图片文件失败', path, error)
      return ''
    }
  }

  /** The paths of those that are files now. */
  const moveToFiles = async (inline: string[]): Promise<Map<string, string>> => {
    const paths = new Map<string, string>()
    for (const media of new Set(inline)) {
      const path = await storeChatMedia(media)
      if (path !== media) paths.set(media, path)
    }
    return paths
  }

  const moveMediaOfMessages = async (): Promise<boolean> => {
    const paths = await moveToFiles(rt.records.db().messages.filter(hasMedia).flatMap(inlineMediaOf))
    if (!paths.size) return false
    rt.messages.update(
      (message) => hasMedia(message) && inlineMediaOf(message).some((inline) => paths.has(inline)),
      (message) => withPaths(message, paths),
    )
    return true
  }

  /** One post after another: there may be hundreds of pictures, and whatever is saved meanwhile keeps what is done. */
  const movePicturesOfPosts = async (): Promise<boolean> => {
    const { moments, mapPlaces } = rt.records.db()
    let moved = false
    for (const post of [...moments, ...mapPlaces] as { image?: string; images: string[] }[]) {
      const paths = await moveToFiles([post.image ?? '', ...post.images].filter(isLongImage))
      if (!paths.size) continue
      const placeOf = (picture: string) => paths.get(picture) ?? picture
      if (post.image) post.image = placeOf(post.image)
      post.images = post.images.map(placeOf)
      moved = true
    }
    return moved
  }

  return {
    storeChatMedia,
    loadChatMedia,

    async resolveChatImageUrl(path) {
      if (!path || isImageDataUrl(path)) return path
      const known = urls.get(path)
      if (known) return known
      try {
        const { uri } = await rt.phone.plugins.Filesystem.getUri({ path, directory: DATA_FOLDER })
        const url = rt.phone.fileUrl(uri)
        urls.set(path, url)
        return url
      } catch (error) {
        console.error('[storage] 解析聊天图片地址失败', path, error)
        return ''
      }
    },

    inlineLastImage(messages) {
      const seen = picturesInSight(messages)
      const show = async (message: CallMessage) => ({ ...message, picture: await loadChatMedia(message.image ?? '') })
      return Promise.all(messages.map((message) => (seen.includes(message) ? show(message) : message)))
    },

    async moveInlineMediaToFiles() {
      if (!inPhoneApp()) return
      const moved = [await moveMediaOfMessages(), await movePicturesOfPosts()]
      if (!moved.includes(true)) return
      console.info('[storage] 已把内联语音/图片迁移为文件')
      await rt.records.persistDb()
    },

    async moveEmergencySnapshot() {
      if (!rt.largeStore.enabled || rt.phone.page.hidden()) return
      const key = (await rt.phone.preferences.keys()).find((name) => name.startsWith(EMERGENCY_SNAPSHOT))
      if (key && (await rt.largeStore.moveLegacyKeyToFile(key))) console.info('[storage] 已把应急快照移到文件', key)
    },
  }
}
