import { toldAmongOthers } from '#src/relations/memory/memory-rules'
import { personaOf } from '#src/runtime/role/user-name-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { RoleProfile } from '#src/runtime/types'
import type { Moment, MomentVoice } from '../types'
import { DEPARTED_ROLE, normalizeMomentVoice } from './moment-rules'

interface MomentPrompt {
  /** By which the prompt calls the user, when other people read what is written. */
  userName?: string
  /** In place of the sentence that tells the role its name. */
  introduction?: string
  memoryLines: number
  /** In place of all that the role knows, when it answers other people. */
  publicSide?: { persona: string; recalls: { text: string }[] }
  relations?: string[]
  task: string[]
}

const wholePersona = (rt: Runtime, role: RoleProfile, userName = ''): string =>
  (userName ? personaOf(role.character, userName) : rt.roles.withUserName(role).character.prompt).trim()

/** Who a role is when it posts or comments, and what it is to do. */
export const momentSystemText = (rt: Runtime, role: RoleProfile, prompt: MomentPrompt): string => {
  const { publicSide } = prompt
  const memories =
    publicSide?.recalls.slice(-prompt.memoryLines).map(({ text }) => `- ${text}`) ??
    toldAmongOthers(rt.memories.lastLinesOf(role.id, prompt.memoryLines, { namesChild: !prompt.userName }))
  return [
    publicSide?.persona ?? wholePersona(rt, role, prompt.userName),
    prompt.introduction ?? `你的名字是「${rt.roles.profileName(role.id)}」。`,
    memories.length ? ['【你的记忆】', ...memories].join('\n') : '',
    ...(prompt.relations ?? []),
    publicSide ? '' : rt.prompts.userContextSection(prompt.userName),
    ...prompt.task,
  ]
    .filter(Boolean)
    .join('\n\n')
}

/** Null when no voice is set up, or it brings no audio. */
export const recordVoice = async (
  rt: Runtime,
  roleId: string,
  text: string,
  whole = text,
): Promise<MomentVoice | null> => {
  try {
    const clip = await rt.controllers.voiceMessage()?.create(text, roleId)
    return normalizeMomentVoice({
      dataUrl: clip?.audioDataUrl,
      duration: clip?.estimatedDuration || clip?.duration,
      text: clip?.transcript || whole,
    })
  } catch (error) {
    console.warn('[moment-voice]', error)
    return null
  }
}

/** On the server the user may go by a number that no role knows. */
export const momentAuthorName = (rt: Runtime, { authorId, authorName }: Moment, userName: string): string =>
  authorId === 'user'
    ? userName
    : authorName || (rt.roles.findRole(authorId) ? rt.roles.profileName(authorId) : DEPARTED_ROLE)
