import { html } from 'lit-html'

/** A branch, a cup, a sleeping cat, and the lamp left on. In the colours of the theme. */
export const stillLife = html`
  <svg class="ew-still" viewBox="0 0 350 210" preserveAspectRatio="xMaxYMax meet" aria-hidden="true">
    <radialGradient id="ew-light"><stop offset="0" stop-opacity=".5"/><stop offset=".45" stop-opacity=".16"/><stop offset="1" stop-opacity="0"/></radialGradient>
    <linearGradient id="ew-beam" x2="0" y2="1"><stop offset="0" stop-opacity=".42"/><stop offset="1" stop-opacity=".04"/></linearGradient>
    <circle class="wash" cx="282" cy="84" r="122" fill="url(#ew-light)"/>
    <path class="wash" d="M238 106h88l24 104H186z" fill="url(#ew-beam)"/>
    <path class="line" d="M45 164C46 128 42 96 26 66M45 146c6-26 18-44 38-58M42 122c-6-8-14-14-24-16"/>
    <path d="M26 66c-11-3-15-13-14-23 10 3 16 12 14 23zM33 82c-1-12 5-20 15-24 2 11-4 20-15 24zM38 98c-11 1-19-4-24-14 11-2 20 3 24 14zM58 115c-4-10-1-19 6-26 5 9 2 19-6 26zM83 88c1-11 9-17 19-18-1 11-8 17-19 18zM64 106c10-5 19-3 26 4-9 5-19 3-26-4z"/>
    <path class="accent wash" opacity=".3" d="M26 66c-11-3-15-13-14-23 10 3 16 12 14 23zM38 98c-11 1-19-4-24-14 11-2 20 3 24 14zM58 115c-4-10-1-19 6-26 5 9 2 19-6 26zM83 88c1-11 9-17 19-18-1 11-8 17-19 18z"/>
    <circle class="lamp" cx="16" cy="113" r="6"/><circle class="lamp" cx="60" cy="134" r="6.5"/>
    <path d="M39 156h12c-2 12 1 17 7 23 9 10 6 24-2 31H34c-8-7-11-21-2-31 6-6 9-11 7-23z"/>
    <path class="accent wash" opacity=".3" d="M27.5 188h35c1.5 5 1 9-.5 13H28c-1.5-4-2-8-.5-13z"/>
    <rect x="74" y="197" width="66" height="13" rx="2.5"/><rect class="accent wash" opacity=".42" x="74.7" y="197.7" width="64.6" height="11.6" rx="2"/><path class="line" d="M83 197v13M131 197v13"/>
    <path d="M136 185H84a6 6 0 0 0 0 12h52c-2-4-2-8 0-12z"/><path class="line" opacity=".5" d="M88 191h40"/>
    <path class="line" d="M118 166c11-2 11 12-1 12"/><path d="M94 162h24v13a10 10 0 0 1-10 10h-4a10 10 0 0 1-10-10z"/>
    <path class="line" opacity=".55" d="M102 154c-5-7 5-10 0-18M111 153c-4-5 3-8 0-13"/>
    <path d="M279 106h6v38h-6z"/><path class="line" d="M304 106v20"/><circle class="lamp" cx="304" cy="129" r="2.8"/>
    <path d="M274 143h16c0 9 20 14 20 37 0 14-8 24-15 30h-26c-7-6-15-16-15-30 0-23 20-28 20-37z"/>
    <path class="accent wash" opacity=".3" d="M274.5 143.7h15c0 9 19.8 14 19.8 36.3 0 14-8 24-14.6 29.3h-25.4c-6.6-5.3-14.6-15.3-14.6-29.3 0-22.3 19.8-27.3 19.8-36.3z"/>
    <path class="lamp" d="M261 44h42l25 60q-5.7 6-11.5 1-5.7 6-11.5 1-5.7 5.5-11.5.5-5.7 5-11.5 0-5.7 5-11.5 0-5.7 5-11.5-.5-5.7 5-11.5-1-5.7 5-11.5-1z"/>
    <path class="line on-lamp" opacity=".3" d="M266.5 46l-19 58M271.5 46L259 105M277 46l-6.5 60M282 46v60M287 46l6.5 60M292.5 46L305 105M297.5 46l19 58"/>
    <path d="M184 210c-4-30 16-52 46-52 28 0 44 18 42 38-.5 8-5 14-12 14z"/>
    <path class="lamp wash" d="M211 162.3c6-2.4 12-3.6 19-3.6 20 0 34 9.5 39.5 22.5-8 7-19 4-23-4-6 6-15 5-18-3-8 3-17-2-17.5-11.9z"/>
    <path d="M270 186c8 14-1 24-16 24h-36c-9 0-9-12 0-12h30c10 0 16-4 17-10"/>
    <path class="lamp wash" d="M218 198.7h12v10.6h-12c-8 0-8-10.6 0-10.6zM238 198.7h6v10.6h-6z"/>
    <path d="M155 184c-2-7-2-15 1-22 6 1 11 5 14 9q8-2.5 17-.5c4-4 9-7 15-7.5 2 7 1.5 14-1 20 4 5 5 10 4 14-2 9-13 13-27 13s-25-4-27-13c-1-4 0-9 4-13z"/>
    <path class="lamp wash" d="M181 170.3l6.3 1c4-4 8.5-6.8 14.2-7.5 1.7 6.5 1.2 13-1.4 19.3l2 3c-9 2-20-3-21.1-15.8z"/>
    <path class="line" d="M162 191q4 4 8 0M185 191q4 4 8 0M173 199q2.3 3 4.5-1 2.2 4 4.5 1M154 196l-9-1.5M155 200.5l-8 2.5M201 196l8-2"/>
    <path d="M160 210c-6 0-6-8 1-8 8 0 10 8 4 8zM190 210c-6 0-4-8 4-8 7 0 7 8 1 8z"/>
    <path class="line" opacity=".6" d="M176 143h7l-7 8h7M188 126h9l-9 10h9"/>
  </svg>
`
