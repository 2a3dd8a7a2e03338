import { html, svg } from 'lit-html'
import { hashUnit } from '../../star-map/hash-rules'

const RIDGES = 15
const STEPS = 90

/** One line of the whorl, as far as it lies on the fingertip; here and there the skin breaks it. */
const ridgePath = (seed: string, ridge: number): string => {
  const chance = (what: string) => hashUnit(`${what}:${seed}:${what}`)
  const radius = 2.5 + ridge * 6.1
  const lean = (chance('lean') - 0.5) * 0.5
  const sway = chance('sway') * Math.PI * 2
  const start = chance(`start ${ridge}`) * Math.PI * 2
  const breaks = ['a', 'b', 'c'].slice(0, ridge / 3).map((which) => chance(`${ridge} ${which}`) * Math.PI * 2)
  const gap = 6.5 / Math.max(radius, 6)
  const rim = 0.9 + chance(`rim ${ridge}`) * 0.12
  let path = ''
  let pen = 'M'
  for (let step = 0; step <= STEPS; step += 1) {
    const turned = (step / STEPS) * Math.PI * 2
    const angle = start + turned
    const reach = radius * (1 + 0.035 * Math.sin(3 * angle + sway + ridge * 0.22))
    const y = Math.sin(angle) * (reach * 1.12 + 5) + 8
    const x = Math.cos(angle) * reach + lean * (y - 8) * Math.exp(-ridge / 9)
    const isOnTip = Math.abs(x / 66) ** 2.3 + Math.abs(y / 88) ** 2.3 < rim
    const isDrawn = isOnTip && ![0, ...breaks].some((at) => turned >= at && turned < at + gap)
    if (isDrawn) path += `${pen}${x.toFixed(1)} ${y.toFixed(1)}`
    pen = isDrawn ? 'L' : 'M'
  }
  return path
}

/** No two seeds leave the same print. `--ridge` counts from the middle, for light that spreads. */
export const fingerprintHtml = (seed: string) => html`
  <svg class="imprint-print" viewBox="-70 -92 140 184" aria-hidden="true">
    ${Array.from({ length: RIDGES }, (_, ridge) => svg`<path style="--ridge: ${ridge}" d=${ridgePath(seed, ridge)} />`)}
  </svg>
`
