import type { PromptContext, PromptRows } from '#src/agent/prompt/prompt-row-rules'
import type { Runtime } from '#src/runtime/runtime'
import { homeDesignPrompt } from './design/home-prompt-rules'

/** The user's home in the prompt; on the iPhone, where a role can change it. */
export const createWidgetRows = (rt: Runtime): PromptRows => {
  const canDesign = ({ ownChat }: PromptContext) => rt.phone.platform === 'ios' && ownChat
  return {
    homeDesignRules: (context) => (canDesign(context) ? homeDesignPrompt() : ''),
    homeState: (context) => (canDesign(context) ? rt.homeDesigns.tell(context.role.id, context.userName) : ''),
  }
}
