import { html } from 'lit-html'
import type { Settings } from '#src/runtime/types'
import { agent } from '#src/ui/agent'
import { homeIsShown } from '#src/ui/home-shown'
import { icon } from '#src/ui/icons/icon'
import { hideOverlay } from '#src/ui/overlays/overlays'
import { showToast } from '#src/ui/overlays/toast'
import { pages } from '#src/ui/pages'
import { chatState, replyInFlight } from '../../chat-state'
import { CHAT_INFO, choiceRow, saveAndTell } from '../rows'

type Mode = Settings['androidSummaryMode']
type Sensitivity = Settings['androidSummarySensitivity']

const MODES: Record<Mode, string> = { ask: '询问（默认）', silent: '静默', off: '关' }
const MODE_TOLD: Record<Mode, string> = {
  ask: '接近上限时会询问是否整理',
  silent: '接近上限时将自动整理，不再弹窗',
  off: '已关闭自动整理，历史记录将原样发送，模型放不下的较早内容除外',
}
const SENSITIVITIES: Record<Sensitivity, string> = { medium: '中（默认）', low: '低', high: '高' }
const SENSITIVITY_TOLD: Record<Sensitivity, string> = {
  medium: '整理灵敏度已设为中（默认）',
  low: '整理灵敏度已设为低（更晚提醒）',
  high: '整理灵敏度已设为高（更早提醒）',
}
const DONE = '已带摘要开启新对话，旧对话仍保留'

/** Android: what happens when a chat outgrows its model. `redraw` shows what has changed. */
export const createSummaryRows = (redraw: () => void) => {
  let running = false
  let status = ''
  const tell = (text: string) => {
    status = text
    redraw()
  }

  const run = async (conversationId: string) => {
    const begin = Date.now()
    const waited = () => Math.floor((Date.now() - begin) / 1000)
    const ticker = setInterval(
      () => tell(`正在整理续聊摘要，已等待 ${waited()} 秒。长对话需要多次模型请求，请稍候。`),
      1000,
    )
    running = true
    tell('正在整理续聊摘要，长对话需要分批处理，请稍候。原始记录会保留。')
    try {
      const { id } = await agent().continueAndroidConversation(conversationId)
      status = DONE
      if (conversationId === chatState.openConversationId && !homeIsShown()) {
        hideOverlay(CHAT_INFO)
        void pages.openConversation(id)
      }
      void pages.refreshConversationList()
      showToast(DONE)
    } catch (error) {
      status = `${(error as Error).message || '暂时没能整理，请重试'}。原始记录仍保留。`
    }
    clearInterval(ticker)
    running = false
    redraw()
  }

  const continueWithSummary = () => {
    const { openConversationId } = chatState
    if (replyInFlight()) tell('等 TA 回复完，再整理摘要')
    else if (openConversationId) void run(openConversationId)
    else tell('请先打开要续聊的对话')
  }

  return {
    /** What came of the last run belongs to the chat that was open then. */
    forgetStatus() {
      if (!running) status = ''
    },

    html: ({ androidSummaryMode, androidSummarySensitivity }: Settings) => html`
        ${choiceRow({
          id: 'chat-more-summary-mode',
          icon: 'spark',
          label: '自动整理聊天记录',
          options: MODES,
          value: androidSummaryMode,
          choose: (mode) => saveAndTell({ androidSummaryMode: mode }, MODE_TOLD[mode]),
        })}
        ${choiceRow({
          id: 'chat-more-summary-sensitivity',
          icon: 'clock',
          label: '整理灵敏度',
          options: SENSITIVITIES,
          value: androidSummarySensitivity,
          choose: (sensitivity) =>
            saveAndTell({ androidSummarySensitivity: sensitivity }, SENSITIVITY_TOLD[sensitivity]),
        })}
        <p class="help">
          对话接近模型能记住的上限时，整理较早内容让聊天更轻松（原始记录保留）。询问＝到点弹窗；静默＝自动整理；关＝不整理。灵敏度越高越早提醒。
        </p>
        <button
          class="row opens"
          id="android-summary-continue"
          ?disabled=${running}
          aria-busy=${running}
          aria-describedby="android-summary-status"
          @click=${continueWithSummary}
        >
          ${icon('pen')}<span class="text">${running ? '正在整理摘要…' : '带摘要新建'}</span>
        </button>
        <p class="told" id="android-summary-status" role="status">${status}</p>
    `,
  }
}
