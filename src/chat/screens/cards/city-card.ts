import { html } from 'lit-html'
import type { CityCard } from '../../../town/types'
import { icon } from '../../../ui/icons/icon'

/** A place of the town, an invitation there, or a question that only the user may answer. */
export const cityCardHtml = ({ trackingRequestId, invitationId }: CityCard) => {
  const [kind, title] = trackingRequestId
    ? ['需要你亲自同意', '虚拟轨迹授权申请']
    : [invitationId ? '小城邀约' : '分享一个地方', '小城地点']
  return html`
    <div class="city-chat-card">
      <span class="seal">${icon(trackingRequestId ? 'heart' : 'map')}</span>
      <span class="text"><span class="small">${kind}</span><b class="cut">${title}</b></span>
    </div>
  `
}
