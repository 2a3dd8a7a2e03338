import { normalizeProvider } from '#src/agent/model/provider-rules'
import { normalizeWorldProfile } from '#src/life/world-rules'
import type { PhoneFacts } from '#src/platform/types'
import {
  AFFECTION_ERROR_LENGTH,
  newAffection,
  normalizeAffection,
  normalizeCharacterAffection,
} from '#src/relations/affection/affection-rules'
import { newEmbodiedState, normalizeEmbodiedState, withoutDesire } from '#src/relations/body/embodied-rules'
import { newEmotionState } from '#src/relations/emotion/emotion-rules'
import { isMinorCharacter } from '#src/relations/minors/minor-rules'
import { nonNegative, oneOf, recordOf, shortText, textOf } from '../basics/value-rules'
import { characterShape } from '../shapes/role-shape-rules'
import { makeSound } from '../shapes/shape-rules'
import type { Character, RoleProfile } from '../types'

export const DEFAULT_PROFILE_ID = 'profile_default'

export const GIVEN_PERSONA = '你是用户亲手塑造的私人 AI。自然、真诚、有自己的节奏。未经允许不要声称已经执行现实操作。'

export const newCharacter = (now: number): Character => ({
  name: '',
  userName: '你',
  avatar: '',
  userAvatar: '',
  dialogueLanguage: 'auto',
  prompt: GIVEN_PERSONA,
  userRemark: '',
  assistantRemark: '',
  walletBalance: 0,
  proactiveEnabled: true,
  momentsMuted: false,
  voice: { source: '', elevenVoiceId: '', minimaxVoiceId: '' },
  dormant: false,
  phonePasscode: '',
  blockedIds: [],
  userBlocked: false,
  socialHistorySinceAt: 0,
  aiAffection: newAffection('ai'),
  emotionState: newEmotionState(),
  userAffection: newAffection('user'),
  characterAffection: {},
  characterAffectionLastAttemptAt: 0,
  characterAffectionInitVersion: 0,
  characterAffectionLastError: '',
  phoneDiary: [],
  phoneWishlist: [],
  browserHistory: [],
  pinnedNotes: [],
  nextProactiveAt: 0,
  shopCart: {},
  shopComments: {},
  shopHistory: [],
  phoneWallpaper: '',
  savedStickers: [],
  embodiedEnabled: true,
  soloEnabled: false,
  embodiedState: newEmbodiedState(now),
  worldProfile: normalizeWorldProfile({}),
})

const normalizeCharacter = (value: unknown, now: number): Character => {
  const stored = recordOf(value)
  const voice = recordOf(stored.voice)
  const body = normalizeEmbodiedState(stored.embodiedState, now)
  const defaults = newCharacter(now)
  const character = { ...defaults, ...makeSound(characterShape(defaults), stored) }
  return {
    ...character,
    soloEnabled: Boolean(stored.soloEnabled),
    userBlocked: Boolean(stored.userBlocked),
    dormant: Boolean(stored.dormant),
    embodiedState: isMinorCharacter(character) ? withoutDesire(body) : body,
    aiAffection: normalizeAffection(stored.aiAffection, 'ai'),
    userAffection: normalizeAffection(stored.userAffection, 'user'),
    characterAffection: normalizeCharacterAffection(stored.characterAffection),
    characterAffectionLastAttemptAt: nonNegative(stored.characterAffectionLastAttemptAt),
    characterAffectionInitVersion: nonNegative(stored.characterAffectionInitVersion),
    characterAffectionLastError: shortText(stored.characterAffectionLastError, AFFECTION_ERROR_LENGTH),
    socialHistorySinceAt: nonNegative(stored.socialHistorySinceAt),
    worldProfile: normalizeWorldProfile(stored.worldProfile),
    voice: {
      source: oneOf(voice.source, ['system', 'elevenlabs', 'minimax']) ?? '',
      elevenVoiceId: textOf(voice.elevenVoiceId).trim(),
      minimaxVoiceId: textOf(voice.minimaxVoiceId).trim(),
    },
  }
}

/** `position` is the role's place in the roster, counted from 0. */
export const normalizeProfile = (
  value: unknown,
  position: number,
  { platform, now }: Omit<PhoneFacts, 'timeZone'>,
): RoleProfile => {
  const stored = recordOf(value)
  const createdAt = nonNegative(stored.createdAt) || now
  return {
    id: textOf(stored.id) || `profile_${position + 1}`,
    character: normalizeCharacter(stored.character, now),
    provider: normalizeProvider(stored.provider, platform),
    connectedAt: nonNegative(stored.connectedAt),
    createdAt,
    updatedAt: nonNegative(stored.updatedAt) || createdAt,
  }
}

export const isDormant = (role: RoleProfile | undefined): boolean => Boolean(role?.character.dormant)

/** Whether the role may do anything by itself. */
export const canRoleAct = (role: RoleProfile | undefined): boolean => Boolean(role?.provider.apiKey) && !isDormant(role)

export const roleName = (role: Pick<RoleProfile, 'character'> | undefined): string =>
  role?.character.name.trim() || '未命名'
