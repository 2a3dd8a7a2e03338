import type { PromptContext, PromptRows } from '../agent/prompt/prompt-row-rules'
import type { Runtime } from '../runtime/runtime'
import { pendingHomeNotices } from './design/home-notice-rules'
import { homeDesignPrompt, homeStatePrompt } from './design/home-prompt-rules'

/** The user's home in the prompt; on the iPhone, where a role can change it. */
export const createWidgetRows = (rt: Runtime): PromptRows => {
  const canDesign = ({ ownChat }: PromptContext) => rt.phone.platform === 'ios' && ownChat
  return {
    homeDesignRules: (context) => (canDesign(context) ? homeDesignPrompt() : ''),
    homeState(context) {
      if (!canDesign(context)) return ''
      const { homeState, homeNotices = [], homeNoticeSeen } = rt.records.settings()
      const { id: profileId } = context.role
      const now = rt.phone.clock.now()
      const notices = pendingHomeNotices(homeNotices, { profileId, seenAt: homeNoticeSeen?.[profileId], now })
      return homeStatePrompt({ state: homeState?.text, notices, now, userName: context.userName })
    },
  }
}
