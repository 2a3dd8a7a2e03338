import { showToast } from '#src/ui/overlays/toast'
import { pages } from '#src/ui/pages'
import { phone } from '#src/ui/phone'

const PLACES = { moment: '朋友圈', group: '群聊' }

/** The feed and the groups have already drawn each post as it came. */
export const startBlockReactionToast = (): void =>
  void phone().events.on('morvik-user-blocked-reaction', ({ actions }) => {
    if (!actions.length) return
    void pages.refreshConversationList()
    const counts = Object.entries(PLACES).map(([channel, place]) => {
      const count = actions.filter((action) => action.channel === channel).length
      return count ? ` · ${place} ${count} 条` : ''
    })
    showToast(`TA 来找你了${counts.join('')}`)
  })
