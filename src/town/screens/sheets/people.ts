/*
 * Two live sheets are built here: who is where in the town, and the day of the viewed role. Each
 * has a `body` that reads `town.snapshot` when it is called, so drawing the sheet anew shows a
 * changed town without making the sheet again. While role life is off, both offer the same button,
 * which switches it on and then opens the list of people.
 */
import { html, nothing } from 'lit-html'
import { lifeEntryDescription, lifeEntryPlace, lifeEntryTitle } from '#src/life/pages/journal-rules'
import { clockText } from '#src/runtime/basics/date-rules'
import { agent } from '#src/ui/agent'
import type { LifeEntryView } from '../../types'
import { invitationCardHtml } from './cards'
import { emptyHtml, faceOf, note } from './parts'
import { dayAndTime, onTheWay, placeNameOf, type Sheet, type Town, viewedName, viewedRole, whereIs } from './town'

const startLife = (town: Town) =>
  town.run(async () => {
    // The setting is stored before the map is asked for, so the refresh already runs with role
    // life on. If storing fails, nothing is refreshed.
    await agent().saveWorldSettings({ enabled: true })
    return agent().refreshCityMap!()
  }, town.sheets.people)

export const peopleSheet = (town: Town): Sheet => {
  const personHtml = ({ id, name }: Town['snapshot']['people'][number]) => {
    // A position whose `until` has passed counts as none, so that person falls through to the row
    // below, which cannot be opened.
    const position = whereIs(town, id)
    if (position) {
      return html`
        <button class="row opens" @click=${() => town.locate(position.placeId)}>
          ${faceOf(town, id)}
          <span class="text"><b>${name}</b><span class="small">${placeNameOf(town, position.placeId, '小城')}</span></span>
        </button>
      `
    }
    // A current position has won already. Next comes an accepted date whose departure time has
    // come, and only then the hint for the user or the words for an unknown whereabouts.
    return html`
      <div class="row">
        ${faceOf(town, id)}
        <span class="text"><b>${name}</b><span class="small">${onTheWay(town, id) ?? (id === 'user' ? '选一个地点，主动打卡' : '暂无已确认位置')}</span></span>
      </div>
    `
  }
  const body = () => html`
    <div class="ct-rows ct-people-rows">${town.snapshot.people.map(personHtml)}</div>
    ${
      town.snapshot.lifeEnabled
        ? nothing
        : html`
            <button class="button wide ct-add" @click=${() => startLife(town)}>开启角色生活，按作息同步位置</button>
            ${note('使用已有角色生活设定。只同步能对应到具体地标的行程。')}
          `
    }
  `
  return { title: '此刻，在小城里', isLive: true, body }
}

/** The day of the viewed role. */
export const daySheet = (town: Town): Sheet => {
  // The role is settled when the sheet is made; `body` then looks up the entries of that same role
  // each time.
  const roleId = viewedRole(town)
  const entryHtml = (entry: LifeEntryView) => {
    const isNow = entry.startAt <= Date.now()
    const description = lifeEntryDescription(entry)
    // An entry that is not editable puts `false` in the last list. The filter drops it, and an
    // empty place too, so no lone dot is left.
    return html`
      <article class="ct-card">
        <p class="small figures">${dayAndTime(entry.startAt)} — ${clockText(entry.endAt)}${isNow ? ' · 此刻' : ''}</p>
        <h3>${lifeEntryTitle(entry, isNow)}</h3>
        ${description ? html`<p class="voice ct-told">${description}</p>` : nothing}
        <p class="small">${[lifeEntryPlace(entry), entry.editable && '可自主安排'].filter(Boolean).join(' · ')}</p>
      </article>
    `
  }
  const body = () => {
    const { life, invitations, lifeEnabled } = town.snapshot
    const entries = life[roleId] ?? []
    // A pending invitation is not yet part of the day; only accepted dates and those where
    // somebody has arrived are shown.
    const dates = invitations.filter(
      ({ actorId, status }) => actorId === roleId && ['accepted', 'arrived'].includes(status),
    )
    return html`
      ${dates.map((invitation) => invitationCardHtml(town, invitation))}
      ${note('沿用角色生活的同一份日程。工作、睡眠和已有约定保留；空闲时间可以由他根据兴趣和对话调整。')}
      ${entries.length ? entries.map(entryHtml) : emptyHtml('还没有生活日程。')}
      ${lifeEnabled ? nothing : html`<button class="button wide" @click=${() => startLife(town)}>开启角色生活</button>`}
    `
  }
  return { title: `${viewedName(town)}的今天`, isLive: true, body }
}
