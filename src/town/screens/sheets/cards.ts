/*
 * Draws the cards for memories and invitations, and the rows that show how near a role and the
 * user are to each hidden place. Everything is worked out from the snapshot at each drawing,
 * including the texts that depend on the time. Buttons that change something give `town.run` the
 * agent call together with a function that opens the sheet to show. The other buttons open a sheet
 * or move to a place directly.
 */
import { html, nothing } from 'lit-html'
import { agent } from '#src/ui/agent'
import { icon } from '#src/ui/icons/icon'
import { isPlaceUnlocked, sharedMemoryPlaces } from '../../places/place-rules'
import { HIDDEN_PLACE_UNLOCKS } from '../../places/place-tables-rules'
import type { CityInvitation, CityMemory } from '../../types'
import { townIcon } from '../look/town-look'
import { opensSign, sign } from './parts'
import { dayAndTime, nameOf, personOf, placeNameOf, type Town } from './town'

export const memoryCardHtml = (town: Town, memory: CityMemory) => {
  const { id, placeId, actor, participants, status, title, content, createdAt } = memory
  // A memory is shared when the user takes part in it but somebody else is its actor. One whose
  // actor is the user counts as the user's own, whoever else takes part.
  const isShared = participants.includes('user') && actor !== 'user'
  // Pending is tested first, so a shared memory still waiting for an answer asks for it before it
  // is called shared.
  const whose = status === 'pending' ? '等待你确认' : isShared ? '共同回忆' : `${nameOf(town, actor)}的回忆`
  // Sends the status alone and leaves title and content out. Its two buttons appear only on
  // pending cards; the others offer editing and the way to the place instead.
  const decide = (decision: 'saved' | 'rejected') =>
    town.run(() => agent().cityEditMemory!(id, { status: decision }), town.sheets.memories)
  return html`
    <article class="ct-card">
      <p class="small">${whose} · ${placeNameOf(town, placeId)}</p>
      <h3 class="voice">${title}</h3>
      <p class="voice ct-told">${content}</p>
      <div class="ct-card-foot">
        <time class="small figures">${dayAndTime(createdAt)}</time>
        ${
          status === 'pending'
            ? html`
                <button class="ct-link reach" @click=${() => decide('rejected')}>暂不留下</button>
                <button class="ct-link reach" @click=${() => decide('saved')}>留下这段回忆</button>
              `
            : html`
                <button class="ct-link reach" @click=${() => town.sheets.memoryForm(placeId, memory)}>编辑</button>
                <button class="ct-link reach" @click=${() => town.locate(placeId)}>去这里</button>
              `
        }
      </div>
    </article>
  `
}

/**
 * `accepted` is left out because its text depends on the clock and is chosen in
 * invitationStatusText. A status without an entry reads as ended.
 */
const STATUS_TEXTS: Partial<Record<CityInvitation['status'], string>> = {
  pending: '等待回应',
  arrived: '已经到达',
  declined: '这次婉拒了',
  cancelled: '已取消',
  expired: '已过期',
  missed: '这次没有碰上',
  finished: '本次赴约已结束',
}

/**
 * An accepted invitation passes through three texts. With departAt 1200 and arriveAt 1500 it waits
 * at 1000, is on the way at 1300, and at 1500 awaits the synced arrival, since equal no longer
 * counts as later. Missing times become 0 and lead straight to the last text.
 */
const invitationStatusText = ({ status, departAt = 0, arriveAt = 0 }: CityInvitation, now: number): string => {
  if (status !== 'accepted') return STATUS_TEXTS[status] ?? '已结束'
  if (departAt > now) return '已答应 · 等待空闲'
  return arriveAt > now ? '赴约途中' : '等待同步到达'
}

const arrivalText = ({ status, arrivedAt, arriveAt }: CityInvitation): string => {
  // Without a planned arrival the text is empty, and the card then leaves the whole line out.
  if (!arriveAt) return ''
  // An arrived invitation without its own arrival time, or with 0, shows the planned one.
  return status === 'arrived' ? `到达时间 ${dayAndTime(arrivedAt || arriveAt)}` : `预计到达 ${dayAndTime(arriveAt)}`
}

/**
 * `isAlone` is set by the sheet that shows this one invitation; the link leading to that same
 * sheet is then dropped.
 */
export const invitationCardHtml = (town: Town, invitation: CityInvitation, isAlone = false) => {
  const { id, actorId, placeId, note, kind, sender, status } = invitation
  const name = nameOf(town, actorId)
  // An encounter is tested before the sender, so it gets its own title whoever is recorded as
  // sending it.
  const title = kind === 'encounter' ? `${name}决定过来偶遇` : sender === 'user' ? `你邀请${name}` : `${name}邀请你`
  const answer = (accept: boolean) =>
    town.run(
      () => agent().cityRespondInvitation!(id, accept),
      () => town.sheets.invitation(id),
    )
  const arrival = arrivalText(invitation)
  // Only a pending invitation from somebody else can be answered here. The user's own is for the
  // other side to decide.
  return html`
    <article class="ct-card">
      <p class="small">${invitationStatusText(invitation, Date.now())}</p>
      <h3>${title} · ${placeNameOf(town, placeId, '小城地点')}</h3>
      ${note ? html`<p class="voice ct-told">${note}</p>` : nothing}
      ${arrival ? html`<p class="small figures">${arrival}</p>` : nothing}
      ${
        status === 'pending' && sender !== 'user'
          ? html`
              <div class="actions">
                <button class="button slim quiet" @click=${() => answer(false)}>这次先不了</button>
                <button class="button slim" @click=${() => answer(true)}>好，一起去</button>
              </div>
            `
          : nothing
      }
      ${
        isAlone
          ? nothing
          : html`<div class="ct-card-foot"><button class="ct-link reach" @click=${() => town.sheets.invitation(id)}>查看邀请 ${opensSign()}</button></div>`
      }
    </article>
  `
}

/** How far the user and that role have come with the hidden places. */
export const unlockProgressHtml = (town: Town, roleId: string) => {
  const role = personOf(town, roleId)
  if (!role) return html`<p class="note">先认识一位角色，慢慢留下你们的故事。</p>`
  // Counts places, not memories, and the same number serves every row below.
  const count = sharedMemoryPlaces(town.snapshot, roleId).length
  // The number shown is capped at what a place needs: with 5 places shared and 3 needed it reads
  // 3, not 5. Whether a row is open is asked of isPlaceUnlocked and not worked out from that
  // count. Locked rows can be pressed as well and lead to their place.
  return html`
    <p class="note ct-told">你和${role.name}已在 ${count} 个不同地点留下共同回忆。只有你确认留下的共同回忆才计入；同一地点不重复累加，个人回忆不计入。解锁后永久保留，不读取私密好感分。</p>
    <div class="ct-rows">
      ${HIDDEN_PLACE_UNLOCKS.map(({ placeId, count: needed }) => {
        const isOpen = isPlaceUnlocked(town.snapshot, placeId, roleId)
        const progress = `需要 ${needed} 处共同回忆 · 已留下 ${Math.min(needed, count)} 处`
        return html`
          <button class="row opens ${isOpen ? 'ct-open' : ''}" @click=${() => town.locate(placeId)}>
            <span class="text">
              <span class="small">${isOpen ? sign('✧', townIcon('glint')) : sign('⌑', icon('lock'))}${isOpen ? '已解锁' : '尚未解锁'}</span>
              <b>${placeNameOf(town, placeId)}</b>
              <span class="small figures">${isOpen ? '你们可以一起去了' : progress}</span>
            </span>
          </button>
        `
      })}
    </div>
  `
}
