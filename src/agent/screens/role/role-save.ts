import { phone } from '#src/ui/phone'
import { showRoleProblem } from './role-problem'

const NOT_SAVED = '暂时无法确认角色已保存。输入内容已保留，请重试；不要卸载或清除数据。'
const NOT_SHOWN = '角色已保存，但页面刷新遇到问题。请点“返回首页”恢复，不用重新创建角色。'

interface RoleSave {
  button: HTMLButtonElement
  save(): Promise<unknown>
  refresh(): void
  close(): void
}

/** One save at a time. What was typed stays in the form until a save has succeeded. */
export const guardedRoleSave = async ({ button, save, refresh, close }: RoleSave): Promise<void> => {
  if (button.disabled) return
  const label = button.textContent
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
  button.disabled = true
  button.textContent = '正在保存…'
  let saved = false
  try {
    await save()
    saved = true
    refresh()
    close()
    phone().events.emit('vemo-android-role-saved')
  } catch (error) {
    console.error('[role-config]', error)
    showRoleProblem(saved ? NOT_SHOWN : NOT_SAVED, error as Error)
  }
  button.disabled = false
  button.textContent = label
}
