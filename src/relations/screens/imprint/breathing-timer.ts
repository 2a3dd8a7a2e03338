import { html } from 'lit-html'

const SECONDS = 60

const twoDigits = (count: number): string => String(Math.floor(count)).padStart(2, '0')

/** A minute before answering. `changed` hears of every second. */
export const createBreathingTimer = (changed: () => void) => {
  let interval: ReturnType<typeof setInterval> | undefined
  /** Nothing while it has not been started. */
  let left: number | undefined

  const stopImprintTimer = (): void => {
    clearInterval(interval)
    left = undefined
    changed()
  }

  const toggleImprintTimer = (): void => {
    if (left) {
      stopImprintTimer()
      return
    }
    left = SECONDS
    interval = setInterval(() => {
      left = left! - 1
      if (!left) clearInterval(interval)
      changed()
    }, 1000)
    changed()
  }

  const timerHtml = () => html`
    <div class="imprint-timer ${left ? 'running' : ''}">
      <button class="reach" id="imprint-timer-toggle" @click=${toggleImprintTimer}>
        <i></i>${left ? '取消计时' : left === 0 ? '时间到了，也可以慢慢回答' : '开启一分钟呼吸计时'}
      </button>
      <span class="voice figures" id="imprint-clock" role="timer"
        >${left === undefined ? '' : `${twoDigits(left / 60)}:${twoDigits(left % 60)}`}</span
      >
    </div>
  `

  return { stopImprintTimer, timerHtml }
}
