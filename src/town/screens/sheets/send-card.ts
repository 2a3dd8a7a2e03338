/*
 * A place or an invitation is sent into the chat as a card, and the town is fetched again once the
 * chat is done. `invite` stores the invitation, shows it if the person is still there, and then
 * sends it through `sendCityCard`. Both refuse a role that is not the active one before anything
 * is stored or sent.
 */
import { messageOf } from '#src/runtime/basics/value-rules'
import { agent } from '#src/ui/agent'
import { pages } from '#src/ui/pages'
import type { CityInvitation, CitySnapshot } from '../../types'
import { placeNameOf, type Town, viewedRole } from './town'

const isActive = (roleId: string) => roleId === agent().getSettings().activeProfileId

/** Says it in the chat with the role, which answers there. The answer is the town after that. */
export const sendCityCard = async (town: Town, placeId: string, invitation?: CityInvitation): Promise<CitySnapshot> => {
  // An invitation names its own role, which counts before the viewed one.
  if (!isActive(invitation?.actorId ?? viewedRole(town))) throw new Error('请先切换到这个角色，再发送给他')
  const place = placeNameOf(town, placeId)
  const message = invitation ? `我想邀请你去${place}。${invitation.note}` : `想和你分享${place}，一起看看这个地方。`
  town.say('正在等他的回应…')
  const cityCard = invitation ? { placeId, invitationId: invitation.id } : { placeId }
  await pages.sayInChat({ message, cityCard, waiting: '发给 TA' })
  return agent().refreshCityMap!()
}

/** Stores the invitation first: it stays when the chat fails. */
export const invite = async (
  town: Town,
  placeId: string,
  note: string,
  isWanted: () => boolean,
): Promise<CitySnapshot> => {
  const actorId = viewedRole(town)
  if (!isActive(actorId)) throw new Error('请先切换到这个角色，再邀请他')
  const snapshot = await agent().cityInvite!({ actorId, placeId, note })
  // Storing gives back the whole town, so the new invitation is found by its role, place, sender
  // and status.
  const invitation = snapshot.invitations.find(
    (one) => one.actorId === actorId && one.placeId === placeId && one.sender === 'user' && one.status === 'pending',
  )
  if (!invitation) throw new Error('这份邀请已不存在')
  // The snapshot is set first, so the sheet is made from a town that already has the invitation.
  // Somebody who has moved on keeps the sheet they are looking at.
  if (isWanted()) {
    town.snapshot = snapshot
    town.sheets.invitation(invitation.id)
  }
  try {
    return await sendCityCard(town, placeId, invitation)
  } catch (error) {
    // The closing mark is cut because the sentence brings its own: '网络断开。' becomes '网络断开' and is
    // followed by a single '。'.
    throw new Error(`邀请已保存，聊天未完成：${messageOf(error).replace(/。$/, '')}。可以点“在聊天里问问”重试。`)
  }
}
