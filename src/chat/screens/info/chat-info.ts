import { html, nothing, render } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import type { DialogueLanguage } from '#src/runtime/types'
import { agent } from '#src/ui/agent'
import { selectElement, writeText } from '#src/ui/elements'
import { icon } from '#src/ui/icons/icon'
import { addMarkup } from '#src/ui/late-screen'
import { isOverlayShown, showOverlay } from '#src/ui/overlays/overlays'
import { phone } from '#src/ui/phone'
import { homeAvatarHtml } from '#src/ui/pictures/avatar'
import { isAndroid, isIos } from '#src/ui/web-view/platform'
import { setContinueChipVisible } from '../composer/continue-chip'
import { toggleUserBlocked } from './block-role'
import { chatCells, feelingCells } from './cells'
import markup from './chat-info.html?raw'
import { deleteOpenConversation } from './delete-conversation'
import { CHAT_INFO, cellRow, choiceRow, feelingCell, saveAndTell } from './rows'
import { selfLookGroup } from './self-look-group'
import { createSummaryRows } from './summary/summary-rows'
import { voiceMessagesRow } from './voice-row'
import './chat-info.css'

const LANGUAGES: Record<DialogueLanguage, string> = { auto: '自动跟随', zh: '中文', en: 'English' }
const LANGUAGE_TOLD: Record<DialogueLanguage, string> = {
  auto: '模型回复语言将自动跟随你',
  zh: '模型回复语言已设为中文',
  en: 'Model replies set to English',
}

const chooseLanguage = (dialogueLanguage: DialogueLanguage) =>
  saveAndTell({ character: { dialogueLanguage } }, LANGUAGE_TOLD[dialogueLanguage])

const showContinueChip = ({ target }: Event) => {
  const continueChipEnabled = (target as HTMLInputElement).checked
  setContinueChipVisible(continueChipEnabled)
  const told = continueChipEnabled ? '输入框上方会出现「继续」按钮' : '已隐藏「继续」按钮'
  return saveAndTell({ continueChipEnabled }, told)
}

/** Who is in this chat, what is between you, and how the two of you talk. */
export const createChatInfo = () => {
  addMarkup(markup)
  const draw = (): void => {
    const settings = agent().getSettings()
    const { character, continueChipEnabled } = settings
    const name = character.name.trim() || '未命名'
    render(homeAvatarHtml(character.avatar, name), selectElement('#chat-more-avatar')!)
    writeText('chat-more-title', name)
    render(
      html`
        <div class="home-group group">
          ${choiceRow({
            id: 'chat-more-language',
            icon: 'chat',
            label: '模型回复语言',
            options: LANGUAGES,
            value: character.dialogueLanguage,
            choose: chooseLanguage,
          })}
          ${voiceMessagesRow()}
          <label class="row">
            ${icon('play')}
            <span class="text">
              <span>显示「继续」按钮</span>
              <span class="small">不用打字，点一下就让 TA 接着往下说</span>
            </span>
            <input
              type="checkbox"
              class="switch"
              role="switch"
              id="chat-more-continue-enabled"
              .checked=${live(continueChipEnabled)}
              @change=${showContinueChip}
            />
          </label>
          ${chatCells(settings).map(cellRow)}
          ${isAndroid() ? summaryRows.html(settings) : nothing}
        </div>
        ${isIos() ? selfLookGroup(settings) : nothing}
        <div class="home-group ledger">${feelingCells(settings).map(feelingCell)}</div>
        <div class="home-group group">
          <button class="row chat-more-danger" id="chat-more-block" @click=${toggleUserBlocked}>
            ${icon('lock')}<span class="text">${character.userBlocked ? '取消拉黑' : '拉黑'}</span>
          </button>
          <button class="row chat-more-danger" id="chat-more-delete-conv" @click=${deleteOpenConversation}>
            ${icon('bin')}<span class="text">删除这段对话</span>
          </button>
          <p class="help">
            只删掉当前打开的这一段聊天记录。角色本身、TA 对你的好感度、长期记忆和其它对话都不受影响。删掉之后无法恢复。
          </p>
        </div>
      `,
      selectElement('#chat-more-body')!,
    )
  }
  const redraw = () => {
    if (isOverlayShown(CHAT_INFO)) draw()
  }
  const summaryRows = createSummaryRows(redraw)

  phone().events.on('morvik-settings-changed', redraw)

  return () => {
    summaryRows.forgetStatus()
    draw()
    selectElement(`#${CHAT_INFO} .panel`)!.scrollTop = 0
    showOverlay(CHAT_INFO, { ofRole: 'always' })
  }
}
