import { html, nothing, type SVGTemplateResult, svg } from 'lit-html'

/** Two colours, and what is drawn on them: blush cheeks, the lines of eyes and mouth, and things of its own. */
interface Face {
  ground: string
  shade: string
  blush?: string
  lines: string
  more?: SVGTemplateResult
}

const FACES: Record<string, Face> = {
  '😊': {
    ground: '#ffd166',
    shade: '#f9bb4b',
    blush: '#f2806b',
    lines: 'M13.5 23.5q3.2-5 6.4 0M28.1 23.5q3.2-5 6.4 0M18.5 29.5q5.5 6.4 11 0',
  },
  '😌': {
    ground: '#b5dfb8',
    shade: '#98cda5',
    blush: '#f39a86',
    lines: 'M13.5 22.5q3.2 3.8 6.4 0M28.1 22.5q3.2 3.8 6.4 0M20.5 31q3.5 3 7 0',
  },
  '😔': {
    ground: '#a9c6ee',
    shade: '#8fb0e2',
    lines: 'M13.5 25.5q3.6 2.4 6.4-1M28.1 24.5q2.8 3.4 6.4 1M20.5 34.5q3.5-2.8 7 0',
  },
  '😤': {
    ground: '#ff9f85',
    shade: '#f4846c',
    lines: 'M13.5 19l7 3.4M34.5 19l-7 3.4M17.5 25v1.2M30.5 25v1.2M20 33.5q4-3.4 8 0',
    more: svg`<path fill="#fff3ec" d="M13 33c-3-2.5-9-2-9 2.5-3 3 1 7 4 5 4 1 6-4 5-7.5zM35 33c3-2.5 9-2 9 2.5 3 3-1 7-4 5-4 1-6-4-5-7.5z"/>`,
  },
  '😴': {
    ground: '#cbbcf0',
    shade: '#b4a2e4',
    lines: 'M13.5 25q3.2 2.4 6.4 0M28.1 25q3.2 2.4 6.4 0M31 10.5h5.5l-5.5 6h5.5',
    more: svg`<ellipse cx="24" cy="33.5" rx="2.6" ry="3" fill="#43302b"/>`,
  },
  '🥲': {
    ground: '#ffd9a8',
    shade: '#f7c286',
    lines: 'M17 21.5v2.4M31 21.5v2.4M18.5 31q5.5 4.6 11 0',
    more: svg`<path fill="#5fb0ee" d="M34.5 25.5q4 5 3.4 7.4a3.4 3.4 0 0 1-6.7-.3q0-2.6 3.3-7.1z"/>`,
  },
}

const heart = svg`<path fill="#fffaf5" stroke="#c4b4ad" stroke-width="2" stroke-linejoin="round" d="M24 43C13 36 4 28.5 4 18.5a10.6 10.6 0 0 1 20-5 10.6 10.6 0 0 1 20 5C44 28.5 35 36 24 43z"/>`

const faceSvg = ({ ground, shade, blush, lines, more }: Face) => svg`
  <path fill=${ground} d="M24 3c12.6 0 21 8.9 21 21.6C45 37 36.8 45 24 45S3 37 3 24.6C3 11.9 11.4 3 24 3z"/>
  <path fill=${shade} d="M43.6 16.5C42 32 29 40.5 7.6 38.2 11.3 42.6 17 45 24 45c12.8 0 21-8 21-20.4 0-2.9-.5-5.7-1.4-8.1z"/>
  <path fill="none" stroke="#fff" stroke-opacity=".65" stroke-width="2.2" stroke-linecap="round" d="M10.5 15.5q2.2-4.6 7-6.3"/>
  ${blush ? svg`<path fill=${blush} opacity=".55" d="M7.7 29a3.8 2.5 0 1 0 7.6 0 3.800 2.500 0 1 0-7.600 0M32.700 29a3.800 2.500 0 1 0 7.600 0 3.800 2.500 0 1 0-7.600 0"/>` : nothing}
  <path fill="none" stroke="#43302b" stroke-width="2.2" stroke-linecap="round" stroke-linejoin="round" d=${lines}/>
  ${more ?? nothing}
`

/** Draws the moods that one can choose; another sign, of an imported record, stands as it is. */
const drawingOf = (sign: string) => {
  if (sign === '🤍') return heart
  return Object.hasOwn(FACES, sign)
    ? faceSvg(FACES[sign]!)
    : svg`<text x="24" y="24" font-size="38" text-anchor="middle" dominant-baseline="central">${sign}</text>`
}

/** Without a sign, the place that a mood would have. */
export const moodFace = (sign: string) =>
  sign
    ? html`<span class="ew-emoji" role="img" aria-label=${sign}><svg viewBox="0 0 48 48" aria-hidden="true">${drawingOf(sign)}</svg></span>`
    : html`<span class="ew-emoji"></span>`
