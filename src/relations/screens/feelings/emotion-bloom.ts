import { nothing, svg } from 'lit-html'

/** A role's feelings as a flower round its face: one petal for each, as large as it is felt. */

export interface Petal {
  label: string
  hue: number
  /** From 0 to 1. */
  felt: number
  /** How much of it shows, where that is known; drawn as an outline. */
  shown?: number
}

/** From the middle of the face: where a petal ends at rest, and at its fullest. */
const BUD = 76
const FULL = 126

const lengthOf = (share: number): number => BUD + (FULL - BUD) * share ** 0.8

const outline = (share: number): string => {
  const length = lengthOf(share)
  const width = 20 + 24 * share ** 0.8
  const side = (x: number) => [`${x * 0.7},${-length * 0.3}`, `${x * 1.35},${-length * 0.78}`]
  return `M0,0C${side(width).join(' ')} 0,${-length}C${side(-width).reverse().join(' ')} 0,0`
}

const petalSvg = ({ hue, felt, shown }: Petal, turn: number, at: number) => svg`
  <linearGradient id="emotion-tint-${at}" x1="0" y1="1" x2="0" y2="0">
    <stop offset="0.25" stop-color="hsl(${hue + 24}, 90%, 84%)" />
    <stop offset="1" stop-color="hsl(${hue}, 82%, 66%)" />
  </linearGradient>
  <g transform="rotate(${turn * 360})">
    <g class="emotion-petal" style="animation-delay: ${120 + turn * 360}ms">
      <path d=${outline(felt)} fill="url(#emotion-tint-${at})" opacity=${felt ? 0.84 : 0.26} />
      ${felt ? svg`<path class="emotion-vein" d="M0,0V${12 - lengthOf(felt)}" />` : nothing}
      ${shown ? svg`<path d=${outline(shown)} fill="none" stroke="hsl(${hue}, 60%, 52%)" stroke-dasharray="2 3" />` : nothing}
    </g>
  </g>
`

const labelSvg = ({ label, felt, shown = 0 }: Petal, turn: number) => {
  const x = Math.sin(turn * 2 * Math.PI)
  const y = -Math.cos(turn * 2 * Math.PI)
  const reach = lengthOf(Math.max(felt, shown)) + 4
  return svg`<text x=${x * (reach + label.length * 6.5)} y=${y * (reach + 7) + 4}>${label}</text>`
}

/** Feelings that come together stand together in the table; these steps spread them round the flower. */
const stepFor = (count: number): number => (count % 3 ? 3 : 1)

export const bloomSvg = (petals: Petal[]) => {
  const placed = petals
    .map((petal, at) => ({ petal, at, turn: ((at * stepFor(petals.length)) % petals.length) / petals.length }))
    // Those at rest lie at the back, and no large one covers a small one.
    .sort((one, other) => (other.petal.felt || 2) - (one.petal.felt || 2))
  return [
    placed.map(({ petal, turn, at }) => petalSvg(petal, turn, at)),
    placed.filter(({ petal }) => petal.felt >= 0.2).map(({ petal, turn }) => labelSvg(petal, turn)),
  ]
}
