/*
 * The sheet of one place is put together here, in a locked or an open form. `placeSheet` finds the
 * place and its `body` picks the form at each draw; the open form joins who is here, checking in,
 * the ways to invite or share, and the invitations and memories of the place. What is shown comes
 * from the town's snapshot, while changes go through `town.run` and then open the same place
 * again. Who may be invited depends on the viewed role, not on the place alone.
 */
import { html, nothing } from 'lit-html'
import { agent } from '#src/ui/agent'
import { icon } from '#src/ui/icons/icon'
import { pages } from '#src/ui/pages'
import { isPlaceUnlocked } from '../../../places/place-rules'
import { CITY_DISTRICTS, HIDDEN_PLACE_UNLOCKS } from '../../../places/place-tables-rules'
import type { CityPlace } from '../../../types'
import { townIcon } from '../../look/town-look'
import { invitationCardHtml, memoryCardHtml, unlockProgressHtml } from '../cards'
import { emptyHtml, faceOf, note, rowHtml, sign } from '../parts'
import { sendCityCard } from '../send-card'
import { peopleAt, placeOf, type Sheet, type Town, viewedName, viewedRole, whereIs } from '../town'

/**
 * Invitations with any other status are left out of the place's sheet.
 */
const UNDER_WAY = ['pending', 'accepted', 'arrived']

/**
 * A district that the table does not have gets the label for private places.
 */
const districtLabel = (districtId: string): string =>
  CITY_DISTRICTS.find(({ id }) => id === districtId)?.label ?? '私藏地点'

const hereHtml = (town: Town, { id }: CityPlace) => {
  const people = peopleAt(town, id)
  // Visits are counted by person in one pass. Visits here by A, B and A give A 2 and B 1; visits
  // to other places are passed over.
  const counts = new Map<string, number>()
  for (const { placeId, actor } of town.snapshot.visits) {
    if (placeId === id) counts.set(actor, (counts.get(actor) ?? 0) + 1)
  }
  // Going through the people, not the counts, keeps the order of the snapshot and leaves out
  // visitors who are no longer in it. The empty list makes `flatMap` drop somebody without a
  // visit, while a text is kept whole.
  const visits = town.snapshot.people.flatMap(({ id, name }) =>
    counts.has(id) ? `${name}来过 ${counts.get(id)} 次` : [],
  )
  return html`
    <div class="ct-here">
      ${people.length ? html`<span class="faces">${people.map(({ id }) => faceOf(town, id))}</span>` : nothing}
      <div>
        ${
          people.length
            ? html`<p><b>${people.map(({ name }) => name).join('、')}</b> ${people.length > 1 ? '同在这里' : '此刻在这里'}</p>`
            : html`<p>这里正安静地等着下一次相遇。</p>`
        }
        <p class="small figures">${visits.join(' · ') || '还没有足迹，从第一次开始。'}</p>
      </div>
    </div>
  `
}

/** Checking in, whether the roles may know, and leaving. */
const checkinHtml = (town: Town, { id, note: about }: CityPlace) => {
  // A stay that has run out no longer counts, so the check-in button works again without the
  // person having left.
  const isHere = whereIs(town, 'user')?.placeId === id
  const backToPlace = () => town.sheets.place(id)
  // `currentTarget` is the button even when its icon was hit. It has to be read right away, since
  // the browser clears it once the event has been handled.
  const checkIn = ({ currentTarget }: Event) => {
    const sheet = (currentTarget as Element).closest('.ct-sheet')!
    // The tick box keeps its state only in the page, so it is looked up at the click. If it is not
    // found the check-in is private.
    const isPublic = sheet.querySelector<HTMLInputElement>('.ct-tick')?.checked
    void town.run(() => agent().cityCheckin!(id, isPublic ? 'public' : 'private'), backToPlace)
  }
  return html`
    <div class="actions">
      <button class=${isHere ? 'button quiet' : 'button'} ?disabled=${isHere} @click=${checkIn}>
        ${isHere ? html`${sign('✓', icon('check'))}你已在这里` : html`${sign('⌖', townIcon('spot'))}在这里打卡`}
      </button>
      <button class="button quiet" @click=${() => town.sheets.memoryForm(id)}>${sign('♡', icon('heart'))}留下回忆</button>
    </div>
    ${
      isHere
        ? html`<button class="ct-link ct-leave" @click=${() => town.run(() => agent().cityLeave!(), backToPlace)}>结束这次停留</button>`
        : html`
            <label class="ct-public">
              <input type="checkbox" class="ct-tick" />
              <span>公开这次打卡给角色<span class="small">私密打卡不通知远处角色，已授权的正宫除外；同地点可自然相遇</span></span>
            </label>
          `
    }
    ${note(about || '当前位置保留 4 小时，也可提前结束停留；足迹与回忆会一直保存。')}
  `
}

const livingTogetherHtml = (town: Town, roleId: string, placeId: string) => {
  // Living together is stored as the role's home being 'user-home'; the role's own residence is a
  // separate entry.
  const isTogether = town.snapshot.homes[roleId] === 'user-home'
  // One button serves both ways by sending the opposite of what was drawn: a role who lives with
  // the user is sent `false`, any other `true`.
  const change = () =>
    town.run(
      () => agent().citySetHome!(roleId, !isTogether),
      () => town.sheets.place(placeId),
    )
  return html`
    <button class="button wide quiet ct-together" @click=${change}>${isTogether ? '恢复各自居住' : '与我同住，合并当前住处'}</button>
    ${note('原住处与回忆会保留。')}
  `
}

const openPlaceHtml = (town: Town, place: CityPlace) => {
  const { id, district, x, y, residence, residenceType, owner } = place
  const { snapshot, sheets } = town
  const name = viewedName(town)
  // A hidden place can be open in the town and still closed to the viewed role. Inviting and
  // sharing are then disabled, while checking in and leaving memories stay possible.
  const isOpenToRole = isPlaceUnlocked(snapshot, id, viewedRole(town))
  // Only one scene is linked: the first active one at this place.
  const scene = snapshot.scenes.find(({ placeId, status }) => placeId === id && status === 'active')
  const share = () =>
    town.run(
      () => sendCityCard(town, id),
      () => sheets.place(id),
    )
  const invitations = snapshot.invitations.filter(({ placeId, status }) => placeId === id && UNDER_WAY.includes(status))
  // Memories that still wait to be confirmed are shown too; only rejected ones are left out.
  const memories = snapshot.memories.filter(({ placeId, status }) => placeId === id && status !== 'rejected')
  // The button for living together needs a residence whose owner is a role: the user's own home
  // and public places do not get it.
  return html`
    ${
      district === 'hidden'
        ? html`
            <p class="note ct-found">
              ${sign('✧', townIcon('glint'))}已发现的地方会一直保留。${isOpenToRole ? `你和${name}已解锁这里。` : `${name}还没有与你解锁这里，暂时不能邀约或分享给他。`}
              <button class="ct-link reach" @click=${() => sheets.unlocks()}>查看共同回忆进度</button>
            </p>
          `
        : nothing
    }
    <figure class="ct-strip" style="--x: ${x}; --y: ${y}"><figcaption>${districtLabel(district)}</figcaption></figure>
    ${hereHtml(town, place)} ${checkinHtml(town, place)}
    <div class="ct-rows">
      ${
        residence
          ? rowHtml(sign('⌂', townIcon('home')), `布置住处 · ${residenceType}`, '', () => sheets.homeForm(residence))
          : nothing
      }
      ${
        scene
          ? html`
              <button class="row opens ct-live" @click=${() => pages.openTownScenes({ sceneId: scene.id })}>
                ${sign('✧', townIcon('glint'))}<span class="text">看看这里的临时现场</span>
              </button>
            `
          : nothing
      }
    </div>
    <div class="actions">
      <button class="button slim quiet" ?disabled=${!isOpenToRole} @click=${() => sheets.inviteForm(id)}>
        ${sign('✉', townIcon('letter'))}<span class="cut">邀请${name}</span>
      </button>
      <button class="button slim quiet" ?disabled=${!isOpenToRole} @click=${share}>${sign('↗', icon('arrow'))}分享到聊天</button>
    </div>
    ${invitations.map((invitation) => invitationCardHtml(town, invitation))}
    ${memories.map((memory) => memoryCardHtml(town, memory))}
    ${owner && owner !== 'user' && residence ? livingTogetherHtml(town, owner, id) : nothing}
  `
}

const lockedPlaceHtml = (town: Town, { id }: CityPlace) => {
  // The number in the text comes from the table of unlocks, so changing it there changes what is
  // told here.
  const count = HIDDEN_PLACE_UNLOCKS.find(({ placeId }) => placeId === id)?.count
  return html`
    ${emptyHtml(`和一位角色在 ${count} 个不同地点留下经你确认的共同回忆，就能一起走进这里。`, '故事会慢慢走到这里', sign('☁', icon('cloud')))}
    ${unlockProgressHtml(town, viewedRole(town))}
    <button class="button wide quiet" @click=${() => town.sheets.unlocks()}>看看未见之境</button>
  `
}

export const placeSheet = (town: Town, placeId: string): Sheet | undefined => {
  const place = placeOf(town, placeId)
  // An unknown id gives no sheet at all, and the caller has to check for that before showing it.
  if (!place) return
  const body = () => {
    // Looking the place up again lets an open sheet turn from locked to unlocked when the town
    // changes. Should the place be gone by then, the one found at opening is still drawn. The
    // title stays as it was.
    const now = placeOf(town, placeId) ?? place
    return now.locked ? lockedPlaceHtml(town, now) : openPlaceHtml(town, now)
  }
  return { title: place.name, placeId, isLive: true, body }
}
