import { html } from 'lit-html'
import type { CityCard } from '#src/town/types'
import { agent } from '#src/ui/agent'
import { icon } from '#src/ui/icons/icon'
import { pages } from '#src/ui/pages'

/** The chat shows its messages even when nobody can read the town. */
const placeName = (placeId = ''): string => {
  try {
    return agent().getCityPlace?.(placeId)?.name || '小城地点'
  } catch {
    return '小城地点'
  }
}

/** A place of the town, an invitation there, or a question that only the user may answer. */
export const cityCardHtml = ({ trackingRequestId, placeId, invitationId }: CityCard) => {
  const { kind, title, leads, open } = trackingRequestId
    ? {
        kind: '需要你亲自同意',
        title: '虚拟轨迹授权申请',
        leads: '查看说明 · 同意或拒绝 ↗',
        open: () => pages.openTownScenes({ view: 'settings' }),
      }
    : {
        kind: invitationId ? '小城邀约' : '分享一个地方',
        title: placeName(placeId),
        leads: `打开地图 · ${invitationId ? '查看邀请' : '选择是否打卡'} ↗`,
        open: () => pages.openTown({ placeId, invitationId }),
      }
  return html`
    <button class="city-chat-card" @click=${open}>
      <span class="seal">${icon(trackingRequestId ? 'heart' : 'map')}</span>
      <span class="text">
        <span class="small">${kind}</span>
        <b class="cut">${title}</b>
        <span class="small">${leads}</span>
      </span>
    </button>
  `
}
