/*
 * Makes the town's main menu, the list of districts and the sheet about hidden places. They hold
 * no state and mostly lead elsewhere: to another sheet, to a part of the map or to the page of
 * encounters. In the sheet of hidden places the chosen role is an argument, so picking another
 * role opens the sheet anew with that id.
 */
import { html } from 'lit-html'
import { pages } from '#src/ui/pages'
import { CITY_DISTRICTS } from '../../places/place-tables-rules'
import { townIcon } from '../look/town-look'
import { unlockProgressHtml } from './cards'
import { menuRow, note } from './parts'
import { personOf, type Sheet, type Town, viewedRole } from './town'

export const districtsSheet = (town: Town): Sheet => {
  const districtHtml = ({ id, label, tagline }: (typeof CITY_DISTRICTS)[number]) => html`
    <button class="row opens" @click=${() => town.showDistrict(id)}>
      <span class="text"><span>${label}</span><span class="small">${tagline}</span></span>
    </button>
  `
  // The row for all places stands apart from the districts because it calls `town.overview` and
  // has no district id to pass.
  const body = () => html`
    <div class="ct-rows">
      <button class="row opens" @click=${town.overview}><span class="text">全部地点</span></button>
      ${CITY_DISTRICTS.map(districtHtml)}
    </div>
  `
  return { title: '选择街区', body }
}

export const menuSheet = (town: Town): Sheet => {
  const { sheets } = town
  // The rows for encounters and for hidden places are wrapped in arrow functions because their
  // targets take an optional argument. Passed bare like the others, they could receive the click
  // event as that argument, for `unlocks` in the place of a role's id.
  const body = () => html`
    <div class="ct-rows">
      ${menuRow('⊞', townIcon('whole'), '看看整座城', town.overview)}
      ${menuRow('♧', 'users', '大家在哪里', sheets.people)}
      ${menuRow('✧', townIcon('glint'), '城里的相遇', () => pages.openTownScenes())}
      ${menuRow('♡', 'heart', '正宫与偶遇', () => pages.openTownScenes({ view: 'settings' }))}
      ${menuRow('☀', 'clock', '他的今天', sheets.day)}
      ${menuRow('✉', townIcon('letter'), '小城邀约', sheets.invitations)}
      ${menuRow('⌂', townIcon('home'), '城里的家', sheets.homes)}
      ${menuRow('✧', 'lock', '未见之境 · 共同回忆', () => sheets.unlocks())}
      ${menuRow('＋', 'plus', '添加自己的地点', sheets.placeForm)}
      ${menuRow('▤', 'archive', '以前收藏的地方', sheets.favourites)}
    </div>
    ${note('你和所有角色共享一座虚拟小城。足迹、个人回忆与共同回忆分别归属，不使用真实定位。')}
  `
  return { title: '我们的小城', body }
}

/** The hidden places, and how far the user has come towards them with that role. */
export const unlocksSheet = (town: Town, roleId = viewedRole(town)): Sheet => {
  // Unlocking is counted between the user and one role, so the user is no choice here.
  const roles = town.snapshot.people.filter(({ id }) => id !== 'user')
  // The role is looked up before its id is passed on, so an id that fits nobody does not reach the
  // progress rows. unlockProgressHtml has its own text for a role it cannot find.
  const body = () => html`
    <label class="ct-choice">
      <span>与你一起走进去的人</span>
      <select class="pick cut" @change=${({ target }: Event) => town.sheets.unlocks((target as HTMLSelectElement).value)}>
        ${roles.map(({ id, name }) => html`<option value=${id} ?selected=${id === roleId}>${name}</option>`)}
      </select>
    </label>
    ${unlockProgressHtml(town, personOf(town, roleId) ? roleId : '')}
    ${note('大家共享这座城，每段关系各自展开。你发现的地点可以自己打卡；邀请、生活行程与偶遇仍检查每个角色自己的解锁进度。')}
    <button class="button wide quiet" @click=${town.sheets.memories}>去看看共同回忆</button>
  `
  return { title: '未见之境', body }
}
