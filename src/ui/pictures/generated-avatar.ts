import { html } from 'lit-html'
import { textHash } from '#src/runtime/basics/text-rules'

const AVATAR_GRADIENTS = [
  ['#5b8def', '#7a5bff'],
  ['#007aff', '#5ac8fa'],
  ['#ff6f9f', '#ff9f6f'],
  ['#2fb99d', '#61d9fb'],
  ['#8f6fe8', '#e06fae'],
  ['#f2a33c', '#f26d6d'],
] as const

/** The same name always gives the same two colours. */
const avatarColours = (name: string): readonly [string, string] =>
  AVATAR_GRADIENTS[textHash(name || '你') % AVATAR_GRADIENTS.length]!

let drawn = 0

/** The picture of a user who has none. Call it for each place: a gradient that is shared with a hidden page is not painted. */
export const generatedAvatar = (name = '你') => {
  const [from, to] = avatarColours(name)
  const id = `uav-g${++drawn}`
  return html`
    <svg class="uav" viewBox="0 0 64 64" role="img" aria-label=${name || '你'}>
      <linearGradient id=${id} x2="1" y2="1"><stop stop-color=${from} /><stop offset="1" stop-color=${to} /></linearGradient>
      <path fill="url(#${id})" d="M0 0h64v64H0z" />
      <g fill="#fff" opacity=".92">
        <circle cx="32" cy="24.5" r="10.5" />
        <path d="M11.5 58.5C12.5 47 20.5 41 32 41s19.5 6 20.5 17.5z" />
      </g>
    </svg>
  `
}
