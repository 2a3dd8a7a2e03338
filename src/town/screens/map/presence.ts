/*
 * Renders the button on the map with the viewed role's face, name and whereabouts; pressing it
 * opens the people sheet. Nothing is kept between calls, so a change of the town appears only with
 * the next drawing.
 */
import { html } from 'lit-html'
import { icon } from '#src/ui/icons/icon'
import { faceOf, sign } from '../sheets/parts'
import { onTheWay, placeNameOf, type Town, viewedName, viewedRole, whereIs } from '../sheets/town'

const SOURCES: Record<string, string> = { life: '生活日程', invitation: '赴约到达' }

/**
 * A journey under way goes before a known position, and both before the two fallback texts.
 */
const whereabouts = (town: Town, roleId: string): string => {
  const way = onTheWay(town, roleId)
  if (way) return way
  const position = whereIs(town, roleId)
  if (position) return `在${placeNameOf(town, position.placeId, '小城')} · ${SOURCES[position.source] ?? '对话足迹'}`
  return town.snapshot.lifeEnabled ? '位置还待更新' : '开启角色生活，让他走进小城'
}

/** Where the viewed role is. */
export const presenceHtml = (town: Town) => {
  const roleId = viewedRole(town)
  return html`
    <button class="ct-presence ct-float" @click=${town.sheets.people}>
      ${faceOf(town, roleId)}
      <span class="ct-presence-text">
        <b class="cut">${viewedName(town)}</b><span class="small cut">${whereabouts(town, roleId)}</span>
      </span>
      ${sign('›', icon('next'))}
    </button>
  `
}
