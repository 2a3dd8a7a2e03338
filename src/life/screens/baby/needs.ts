import { html, type TemplateResult } from 'lit-html'
import { icon } from '#src/ui/icons/icon'
import type { IconName } from '#src/ui/icons/names'
import { BABY_NEEDS } from '../../baby-rules'
import { type CareAction, NEED_CARE_ACTION } from '../../nursery/event-rules'
import type { Baby, BabyNeed } from '../../types'
import './baby.css'

export const CARE_ICONS: Record<CareAction, IconName> = {
  feed: 'bottle',
  sleep: 'moon',
  clean: 'drop',
  play: 'cube',
  hug: 'heart',
}

export const BABY_NEED_WORDS: Record<BabyNeed, string> = {
  satiety: '饱食',
  energy: '精力',
  comfort: '安抚',
  hygiene: '清洁',
  stimulation: '陪玩',
}

const WANTS_BELOW = 45

/** The need that asks for somebody now. */
export const pressingNeed = ({ needs }: Baby): BabyNeed | undefined => {
  const lowest = BABY_NEEDS.reduce((low, need) => (needs[need] < needs[low] ? need : low))
  return needs[lowest] < WANTS_BELOW ? lowest : undefined
}

const needHtml = (need: BabyNeed, value: number, pressing: boolean) => html`
  <p class="baby-need ${pressing ? 'is-low' : ''}">
    <span class="small">${BABY_NEED_WORDS[need]}</span><b class="figures">${value}</b>
    <span
      class="baby-meter"
      role="meter"
      aria-label=${BABY_NEED_WORDS[need]}
      aria-valuemin="0"
      aria-valuemax="100"
      aria-valuenow=${value}
      style="--at: ${Math.max(2, value)}%"
    ></span>
  </p>
`

/** The needs, and under each the care that helps it. */
export const needsHtml = (
  baby: Baby,
  words: Record<CareAction, string>,
  care: (action: CareAction) => unknown,
  busy = false,
): TemplateResult => {
  const pressing = pressingNeed(baby)
  return html`
    <div class="baby-needs">
      ${BABY_NEEDS.map((need) => needHtml(need, Math.round(baby.needs[need]), need === pressing))}
    </div>
    <div class="baby-cares">
      ${BABY_NEEDS.map((need) => {
        const action = NEED_CARE_ACTION[need]
        return html`
          <button
            class="button ${need === pressing ? '' : 'quiet'}"
            data-care=${action}
            ?disabled=${busy}
            @click=${() => care(action)}
          >
            ${icon(CARE_ICONS[action])}${words[action]}
          </button>
        `
      })}
    </div>
  `
}
