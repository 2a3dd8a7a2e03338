import { agent } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import { selectElement, writeClass } from '#src/ui/elements'
import { ask } from '#src/ui/overlays/dialog'
import { showToast } from '#src/ui/overlays/toast'
import { pages } from '#src/ui/pages'
import { chatState } from '../chat-state'
import { reloadOpenConversation } from '../conversation'
import { openRow, toggleRow } from '../messages/message-list'
import { copyText } from './copy-text'
import { openEditOverlay } from './edit-message'
import { deleteReplyVersion, regenerateFromChat, switchReplyVersion } from './reply-versions'

const COPIED_MS = 1400

const confirmDeleteMessage = async (id: string): Promise<void> => {
  const conversationId = chatState.openConversationId
  if (!conversationId) return
  const row = selectElement(`#messages > [data-msg-id="${CSS.escape(id)}"]`)
  const parts = row?.querySelectorAll('.bubble, .pic, .voice-message').length ?? 0
  const note = parts > 1 ? `它一共 ${parts} 段，会一起删掉。` : ''
  if (!(await ask({ title: '只删除这一条消息？', note, yes: '删除', no: '取消', danger: true }))) return
  await attempt(async () => {
    await agent().deleteConversationMessage(conversationId, id)
    reloadOpenConversation()
    void pages.refreshConversationList()
    showToast('这条消息已删除')
  }, '删除失败')
}

const togglePin = async (id: string): Promise<void> => {
  const conversationId = chatState.openConversationId
  if (!conversationId) return
  await attempt(async () => {
    const { pinned } = await agent().togglePinMessage(conversationId, id)
    reloadOpenConversation()
    showToast(pinned ? '已经钉成便签' : '已经取消钉')
  }, '操作失败')
}

/** What can be done with a message, from its buttons and from the menu of a long press alike. */
export const runMessageAction = async (action: string, id: string, text: string): Promise<unknown> => {
  if (action === 'copy') return copyText(text)
  if (action === 'edit') return openEditOverlay(id, text)
  if (action === 'regenerate') return regenerateFromChat(id)
  if (action === 'pin') return togglePin(id)
  if (action === 'delete') return confirmDeleteMessage(id)
}

const tellCopied = (button: HTMLElement): void => {
  if (button.classList.contains('copied')) return
  const told = button.appendChild(document.createTextNode('✓ 已复制'))
  writeClass(button, 'copied', true)
  setTimeout(() => {
    told.remove()
    writeClass(button, 'copied', false)
  }, COPIED_MS)
}

const hasMeta = (row?: Element | null): row is Element => !!row?.querySelector('.msg-meta, .rstat')

/** A tap on a picture or a song opens it, so the free space beside it stands for its row. */
const pictureRowAt = (y: number): Element | undefined =>
  [...document.querySelectorAll('#messages .pic, #messages .listen-card')]
    .map((picture) => picture.closest('#messages > *')!)
    .find((row) => {
      const { top, bottom } = row.getBoundingClientRect()
      return top <= y && y <= bottom
    })

/** A tap beside what answers by itself, and not the end of a selection. */
const touchMessage = (target: Element, y: number): void => {
  const row = target.closest('#messages > *') ?? pictureRowAt(y)
  const answers = target.closest('button, a, img')
  if (hasMeta(row) && !answers && window.getSelection()?.isCollapsed !== false) toggleRow(row)
}

const onMessagesClick = async ({ target, clientY }: MouseEvent): Promise<void> => {
  const button = (target as Element).closest<HTMLButtonElement>('.msg-act')
  if (!button) return touchMessage(target as Element, clientY)
  if (button.disabled) return
  const { act = '', msgId = '', msgContent = '', anchorKey = '' } = button.dataset
  if (act === 'ver-prev' || act === 'ver-next')
    return switchReplyVersion(anchorKey, act === 'ver-prev' ? 'prev' : 'next')
  if (act === 'ver-delete') return deleteReplyVersion(anchorKey)
  const done = msgId && (await runMessageAction(act, msgId, msgContent))
  if (act === 'copy' && done) tellCopied(button)
}

export const startMessageActions = (): void => {
  const messages = selectElement('#messages')!
  messages.addEventListener('click', (event) => void onMessagesClick(event))
  // A tap gives its row the focus too, and would close again what the focus has just opened.
  let byPointer = false
  messages.addEventListener('mousedown', () => {
    byPointer = true
    setTimeout(() => {
      byPointer = false
    })
  })
  messages.addEventListener('focusin', ({ target }) => {
    const row = target as Element
    if (!byPointer && row.parentElement === messages && hasMeta(row)) openRow(row)
  })
}
