/*
 * Turns short descriptions of chats into the texts the app starts from, and restarts the app on
 * them. `textsOf` builds the records; `storeRecords` puts them in place through `restartWith` and
 * waits for home. A journey that has to change the records in between calls these two itself
 * instead of `storeChats`.
 */
import type { Page } from 'playwright-core'
import type { ChatMessage, Conversation } from '#src/agent/types'
import type { Character } from '#src/runtime/types'
import { waitForHome } from './journey'
import { noMomentDue, restartWith } from './stored-texts'

export interface StoredChat {
  role: Partial<Character>
  title?: string
  messages: Partial<ChatMessage>[]
}

/** The texts of somebody who has these chats, each with a role of its own: `chat0`, `chat1` … The first role is active. */
export const textsOf = (chats: StoredChat[]): Record<string, string> => {
  const now = Date.now()
  const settings = {
    onboardingSeen: true,
    activeProfileId: 'role0',
    profiles: chats.map(({ role }, at) => ({ id: `role${at}`, character: role })),
  }
  const conversations = chats.map(
    ({ title = '' }, at): Partial<Conversation> => ({
      id: `chat${at}`,
      characterId: `role${at}`,
      title,
      createdAt: now,
      updatedAt: now,
    }),
  )
  // Messages alternate, beginning with the user, a minute apart: of two, the first is two minutes
  // old, the second one. Spread last, a message's own fields win.
  const messages = chats.flatMap((chat, at) =>
    chat.messages.map((message, index) => ({
      id: `chat${at}-${index}`,
      conversationId: `chat${at}`,
      characterId: `role${at}`,
      role: index % 2 ? 'assistant' : 'user',
      createdAt: now - (chat.messages.length - index) * 60_000,
      ...message,
    })),
  )
  return {
    'morvik-agent-settings-v1': JSON.stringify(settings),
    'morvik-agent-db-v1': JSON.stringify({ conversations, messages }),
    ...noMomentDue(),
  }
}

/** Starts the app anew with these records. */
export const storeRecords = async (page: Page, texts: Record<string, string>): Promise<void> => {
  // Bound, because it is called here as a method of another object.
  await restartWith({ visit: (url) => page.goto(url), evaluate: page.evaluate.bind(page) }, page.url(), texts)
  await waitForHome(page)
}

export const storeChats = (page: Page, chats: StoredChat[]): Promise<void> => storeRecords(page, textsOf(chats))
