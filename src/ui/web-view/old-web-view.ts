/* What old web views lack. Each piece is added only where it is missing. */

function decode(this: HTMLImageElement): Promise<void> {
  return new Promise((resolve, reject) => {
    const fail = () => reject(new Error('图片无法读取'))
    if (this.complete) {
      if (this.naturalWidth) resolve()
      else fail()
      return
    }
    const settle = (event: Event) => {
      this.removeEventListener('load', settle)
      this.removeEventListener('error', settle)
      if (event.type === 'load') resolve()
      else fail()
    }
    this.addEventListener('load', settle)
    this.addEventListener('error', settle)
  })
}

function randomUUID(this: Crypto): ReturnType<Crypto['randomUUID']> {
  const bytes = this.getRandomValues(new Uint8Array(16))
  bytes[6] = (bytes[6]! & 0x0f) | 0x40
  bytes[8] = (bytes[8]! & 0x3f) | 0x80
  const hex = [...bytes].map((byte) => byte.toString(16).padStart(2, '0')).join('')
  return `${hex.slice(0, 8)}-${hex.slice(8, 12)}-${hex.slice(12, 16)}-${hex.slice(16, 20)}-${hex.slice(20)}`
}

function attachShadow(this: Element & { createShadowRoot?(): ShadowRoot }): ShadowRoot {
  return this.createShadowRoot!()
}

function scrollTo(this: Element, to: ScrollToOptions | number = {}, top = 0): void {
  const { left, top: y } = typeof to === 'number' ? { left: to, top } : to
  this.scrollLeft = left || 0
  this.scrollTop = y || 0
}

function toggleAttribute(this: Element, name: string, on = !this.hasAttribute(name)): boolean {
  if (on) this.setAttribute(name, '')
  else this.removeAttribute(name)
  return on
}

/** Where it is missing, `fetch` takes no signal either; whoever waits for an answer still hears it. */
function AbortController(this: { signal: Node; abort(reason?: unknown): void }): void {
  const signal = Object.assign(document.createDocumentFragment(), { aborted: false, reason: undefined as unknown })
  this.signal = signal
  this.abort = (reason = new DOMException('已停止', 'AbortError')) => {
    if (signal.aborted) return
    signal.aborted = true
    signal.reason = reason
    signal.dispatchEvent(new Event('abort'))
  }
}

const fragmentOf = (parts: (Node | string)[]): DocumentFragment => {
  const fragment = document.createDocumentFragment()
  for (const part of parts) fragment.appendChild(part instanceof Node ? part : document.createTextNode(String(part)))
  return fragment
}

const parentMethods = {
  append(this: Node, ...parts: (Node | string)[]): void {
    this.appendChild(fragmentOf(parts))
  },
  prepend(this: Node, ...parts: (Node | string)[]): void {
    this.insertBefore(fragmentOf(parts), this.firstChild)
  },
}

const childMethods = {
  before(this: Node, ...parts: (Node | string)[]): void {
    this.parentNode?.insertBefore(fragmentOf(parts), this)
  },
  after(this: Node, ...parts: (Node | string)[]): void {
    this.parentNode?.insertBefore(fragmentOf(parts), this.nextSibling)
  },
  replaceWith(this: Node, ...parts: (Node | string)[]): void {
    this.parentNode?.replaceChild(fragmentOf(parts), this)
  },
}

/** The journal draws and drags with pointer handlers; without pointer events it gets them from touches. */
const turnJournalTouchesIntoPointers = (): void => {
  let held: Element | null = null
  const call = (type: string, event: TouchEvent): void => {
    const touch = event.changedTouches[0]!
    const name = `on${type}` as 'onpointerdown'
    let element = held as HTMLElement | null
    while (element && element.id !== 'ios-journal' && !element[name]) element = element.parentElement
    if (!element || element.id === 'ios-journal') return
    element[name]!({
      pointerId: touch.identifier,
      clientX: touch.clientX,
      clientY: touch.clientY,
      target: held,
      preventDefault: () => event.preventDefault(),
      stopPropagation: () => event.stopPropagation(),
    } as unknown as PointerEvent)
  }
  const active = { passive: false }
  document.addEventListener(
    'touchstart',
    (event) => {
      const target = event.target as Element
      if (!target.closest('#ios-journal')) return
      held = target
      call('pointerdown', event)
    },
    active,
  )
  document.addEventListener('touchmove', (event) => call('pointermove', event), active)
  for (const [touch, pointer] of [
    ['touchend', 'pointerup'],
    ['touchcancel', 'pointercancel'],
  ] as const) {
    document.addEventListener(touch, (event) => {
      call(pointer, event)
      held = null
    })
  }
  Element.prototype.setPointerCapture = () => {}
  Element.prototype.releasePointerCapture = () => {}
}

const fill = (target: object, missing: object): void => {
  for (const [name, value] of Object.entries(missing)) {
    if (!(name in target)) Object.defineProperty(target, name, { value, configurable: true, writable: true })
  }
}

export const fillOldWebView = (): void => {
  fill(HTMLImageElement.prototype, { decode })
  fill(Crypto.prototype, { randomUUID })
  fill(Element.prototype, { attachShadow, scrollTo, toggleAttribute, ...parentMethods, ...childMethods })
  fill(window, { AbortController })
  fill(DocumentFragment.prototype, parentMethods)
  fill(CharacterData.prototype, childMethods)
  if (!('PointerEvent' in window)) turnJournalTouchesIntoPointers()
}
