/*
 * Draws a four-digit keypad and hands each full entry to the agent for checking. Screen keys and
 * the returned keyboard handler share press and erase, and both end in enter, which alone changes
 * the entry and redraws. The caller's isShown guards every late step, so a lock that was left
 * neither draws nor unlocks.
 */
import { html, render } from 'lit-html'
import { roleName } from '#src/runtime/role/role-rules'
import type { RoleProfile } from '#src/runtime/types'
import { agent } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import { homeAvatarHtml } from '#src/ui/pictures/avatar'
import './lock.css'

const DIGITS = 4
const WRONG_MS = 260

/** The keypad of one opening. The answer hears a computer's keyboard. */
export const showLock = (place: HTMLElement, owner: RoleProfile, isShown: () => boolean, unlocked: () => void) => {
  let phoneCodeEntry = ''
  let message = 'TA 的手机需要密码才能打开'

  const enter = (digits: string, wrong = false) => {
    phoneCodeEntry = digits
    if (isShown()) render(lockHtml(wrong), place)
  }

  // The flag starts false, so a check that throws never unlocks; the message changes only when the
  // agent answers no.
  const check = async () => {
    let right = false
    await attempt(async () => {
      right = await agent().verifyPhonePasscode(owner.id, phoneCodeEntry)
      if (!right) message = '密码不对，再试试——或者去对话里问 TA 要'
    }, '暂时打不开')
    // The phone may have been closed or reopened during the wait.
    if (!isShown()) return
    if (right) return unlocked()
    enter(phoneCodeEntry, true)
    // The wrong dots stay for 260 ms, then the entry is emptied.
    setTimeout(() => enter(''), WRONG_MS)
  }

  // With 123 entered, a 4 makes the length four and starts the check; a fifth digit is ignored.
  const press = (digit: string) => {
    if (phoneCodeEntry.length >= DIGITS) return
    enter(phoneCodeEntry + digit)
    if (phoneCodeEntry.length === DIGITS) void check()
  }

  const erase = () => enter(phoneCodeEntry.slice(0, -1))
  const keyHtml = (digit: string) => html`<button @click=${() => press(digit)}>${digit}</button>`

  const lockHtml = (wrong: boolean) => html`
    ${homeAvatarHtml(owner.character.avatar, roleName(owner))}
    <div class="ph-lock-words">
      <h2 class="say cut">${roleName(owner)}</h2>
      <div class="ph-dots ${wrong ? 'wrong' : ''}" role="img" aria-label="已输入 ${phoneCodeEntry.length} 位">
        ${Array.from({ length: DIGITS }, (_, at) => html`<i class=${at < phoneCodeEntry.length ? 'filled' : ''}></i>`)}
      </div>
      <p class="ph-lock-message" role="status">${message}</p>
    </div>
    <div class="ph-keys">
      ${[...'123456789'].map(keyHtml)}<span></span>${keyHtml('0')}<button class="ph-delete" @click=${erase}>删</button>
    </div>
  `

  enter('')
  return ({ key }: KeyboardEvent): void => {
    if (!isShown()) return
    if (/^\d$/.test(key)) press(key)
    else if (key === 'Backspace') erase()
  }
}
