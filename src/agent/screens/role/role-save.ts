import { showRoleProblem } from './role-problem'

let saving = false

/** One save at a time. What was typed stays in the form until a save has succeeded. */
export const guardedRoleSave = async (button: HTMLButtonElement, save: () => Promise<void>): Promise<void> => {
  if (saving) return
  saving = true
  const label = button.textContent
  button.disabled = true
  button.textContent = '正在保存…'
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
  try {
    await save()
    window.dispatchEvent(new Event('vemo-android-role-saved'))
  } catch (error) {
    console.error('[role-config]', error)
    showRoleProblem('暂时无法确认角色已保存。输入内容已保留，请重试；不要卸载或清除数据。', error as Error)
  }
  button.disabled = false
  button.textContent = label
  saving = false
}
