import { html, nothing } from 'lit-html'
import { closedBecause } from '#src/relations/minors/closed-door-rules'
import type { MinorSign } from '#src/relations/types'
import { agent } from './agent'
import { attempt } from './attempt'
import { ask } from './overlays/dialog'
import { mayLeavePlaces } from './overlays/form-overlay'
import { hideAllOverlays } from './overlays/overlays'
import { pages } from './pages'

/** What is for adults stays closed while the role or the user reads as a minor. Here is said why, and led to the words. */

type Place = MinorSign['place']

/** The question stands above the chat. */
const goToChat = async () => {
  if (!(await mayLeavePlaces())) return
  hideAllOverlays()
  await pages.continueChat()
}

const WAYS: Record<Place, () => Promise<void>> = {
  persona: () => pages.openRoleConfig(),
  remark: () => pages.openRemarks(),
  life: () => pages.openWorldPage(),
  user: () => pages.openUserProfileEditor(),
  relationships: () => pages.openRelationships(),
  memory: () => pages.openMemoryList(),
  sharedMemory: () => pages.openSharedMemory(),
  chat: goToChat,
}
const OF_THE_ROLE: Place[] = ['persona', 'remark', 'life', 'memory', 'chat']

/** An age that is missing is written where the person is described. */
const placeToMend = ({ place, ageOf }: MinorSign): Place => (ageOf === 'user' ? 'user' : ageOf ? 'persona' : place)

const goThere = (sign: MinorSign, roleId: string) =>
  attempt(async () => {
    const place = placeToMend(sign)
    // These pages show the active role.
    const isElsewhere = OF_THE_ROLE.includes(place) && agent().getSettings().activeProfileId !== roleId
    if (isElsewhere) await agent().switchProfile(roleId)
    await WAYS[place]()
  }, '暂时打不开')

interface ClosedNote {
  /** What is closed, where nothing beside the line says so. */
  about?: string
  sign?: MinorSign | undefined
  /** The page that shows the line: no way leads to it. */
  here?: Place
}

/** One quiet line; nothing between adults. */
export const closedNoteHtml = (
  roleId: string,
  { about = '', sign = agent().minorSign(roleId), here }: ClosedNote = {},
) => {
  if (!sign) return nothing
  const way = html`<button type="button" class="more" @click=${() => goThere(sign, roleId)}>去看看</button>`
  return html`<p class="help">${about}${closedBecause(sign)} ${placeToMend(sign) === here ? nothing : way}</p>`
}

/** Where there is no room: its beginning, which leads to the whole. */
export const closedButtonHtml = (roleId: string, title: string) => {
  const sign = agent().minorSign(roleId)
  if (!sign) return nothing
  return html`<button class="note cut" @click=${() => tellIfClosed(roleId, title)}>${closedBecause(sign)}</button>`
}

/** The same as a dialog, for what somebody has just tried. Answers whether it is closed. */
export const tellIfClosed = async (roleId: string, title: string): Promise<boolean> => {
  const sign = agent().minorSign(roleId)
  if (!sign) return false
  if (await ask({ title, note: closedBecause(sign), yes: '去看看', no: '知道了' })) void goThere(sign, roleId)
  return true
}
