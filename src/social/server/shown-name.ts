import { fillUserName, hasPlaceForUserName } from '#src/runtime/role/user-name-rules'
import type { Runtime } from '#src/runtime/runtime'
import { displayNameOf, readUser } from './reply-rules'

/** Where a text keeps a place for the user's name, other people read the one they know; what a role calls the user is private. */
export const withShownUserName = async (rt: Runtime, text: string): Promise<string> =>
  hasPlaceForUserName(text)
    ? fillUserName(text, displayNameOf(readUser(await rt.socialApi.request('/v1/social/me'))))
    : text
