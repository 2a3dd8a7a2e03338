import { selectElement, writeClass } from '#src/ui/elements'

/** Who comes back so near to the end reads what comes next: the end stays in view from there. */
const NEAR_PX = 60
const HOLD_MS = 1500
const JUMP_MS = 3200
const JUMP_LEAST_MS = 420

let atEnd = true
/** Where the chat last stood, or went by itself. */
let lastTop = 0
let newestJob = 0

/** Below what stands there, more may wait to be loaded. */
const isComplete = (): boolean => selectElement('#chat-load-later')!.hidden !== false

const chatElement = (): HTMLElement => selectElement('#chat')!

export const isAtEnd = (): boolean => atEnd

const goToEnd = (): void => {
  const chat = chatElement()
  chat.scrollTop = chat.scrollHeight
  lastTop = chat.scrollTop
}

/** Keeps the end in view as the chat grows; who reads further up stays where they are. */
export const scrollChatToEnd = (): void => {
  if (atEnd) goToEnd()
}

/** Runs a task in every frame until it answers true, a newer job starts, or a finger takes the list. */
const runScrollJob = (task: (elapsed: number) => boolean): Promise<void> =>
  new Promise((resolve) => {
    const chat = chatElement()
    const job = ++newestJob
    const start = performance.now()
    const stop = () => {
      newestJob += 1
    }
    const frame = () => {
      if (job === newestJob && !task(performance.now() - start)) {
        requestAnimationFrame(frame)
        return
      }
      chat.removeEventListener('wheel', stop)
      chat.removeEventListener('touchstart', stop)
      resolve()
    }
    chat.addEventListener('wheel', stop, { passive: true })
    chat.addEventListener('touchstart', stop, { passive: true })
    frame()
  })

/** Goes to the end, and stays there until pictures and fonts have found their size. */
export const stickToBottom = (): void => {
  const chat = chatElement()
  let height = -1
  let quietFrames = 0
  atEnd = true
  void runScrollJob((elapsed) => {
    goToEnd()
    quietFrames = chat.scrollHeight === height ? quietFrames + 1 : 0
    height = chat.scrollHeight
    return quietFrames >= 5 || elapsed > HOLD_MS
  })
}

export const glideChatToEnd = (): void => {
  const chat = chatElement()
  if (!chat.scrollTo || window.matchMedia('(prefers-reduced-motion: reduce)').matches) stickToBottom()
  else chat.scrollTo({ top: chat.scrollHeight, behavior: 'smooth' })
}

/** Where words stand in a message, which may be longer than the screen. They may run from bubble to bubble. */
const placeOf = (row: Element, words: string): Range | undefined => {
  const bubbles = [...row.querySelectorAll('.bubble')]
  const said = bubbles.map((bubble) => bubble.textContent).join('')
  let at = words ? said.indexOf(words) : -1
  for (const bubble of bubbles) {
    const texts = document.createTreeWalker(bubble, NodeFilter.SHOW_TEXT)
    while (at >= 0 && texts.nextNode()) {
      const { length } = texts.currentNode as Text
      if (at < length) {
        const range = document.createRange()
        range.setStart(texts.currentNode, at)
        range.setEnd(texts.currentNode, at + 1)
        return range
      }
      at -= length
    }
  }
  return undefined
}

/** Puts a message, or these words of it, into the middle and marks it for a moment; false when it is not on the page. */
export const jumpToMessage = (id: string, words = ''): boolean => {
  const chat = chatElement()
  const row = [...document.querySelectorAll<HTMLElement>('#messages > [data-msg-id]')].find(
    ({ dataset }) => dataset.msgId === id,
  )
  if (!row) return false
  const asked = placeOf(row, words) ?? row
  let height = -1
  let steadyFrames = 0
  atEnd = false
  writeClass(row, 'search-hit', true)
  void runScrollJob((elapsed) => {
    const [place, view] = [asked.getBoundingClientRect(), chat.getBoundingClientRect()]
    const off = place.top + place.height / 2 - (view.top + view.height / 2)
    const before = chat.scrollTop
    if (Math.abs(off) > 0.75) chat.scrollTop += off
    // The first and the last messages never reach the middle.
    const steady = Math.abs(chat.scrollTop - before) <= 1.5 && chat.scrollHeight === height
    steadyFrames = steady ? steadyFrames + 1 : 0
    height = chat.scrollHeight
    return (elapsed >= JUMP_LEAST_MS && steadyFrames >= 6) || elapsed > JUMP_MS || !row.isConnected
  }).then(() => setTimeout(() => writeClass(row, 'search-hit', false), 2100))
  return true
}

/** Adds rows above what is read without moving it. */
export const keepPlace = (addAbove: () => void): void => {
  const chat = chatElement()
  const toEnd = chat.scrollHeight - chat.scrollTop
  addAbove()
  chat.scrollTop = Math.max(0, chat.scrollHeight - toEnd)
}

/** Changes rows above and below; the last one that stays keeps its place. */
export const keepRowInPlace = (change: () => void): void => {
  const chat = chatElement()
  const row = selectElement('#messages')!.lastElementChild
  const top = () => row?.getBoundingClientRect().top ?? 0
  const before = top()
  change()
  chat.scrollTop += top() - before
}

export const startScrolling = (): void => {
  const chat = chatElement()
  const messages = selectElement('#messages')!
  const toEnd = () => chat.scrollHeight - chat.scrollTop - chat.clientHeight
  const offerEnd = () =>
    writeClass(selectElement('#chat-to-end')!, 'show', toEnd() > chat.clientHeight || !isComplete())
  chat.addEventListener('scroll', () => {
    if (!chat.clientHeight) return
    // One step up by hand is enough to be left in peace. When rows grow, the browser scrolls by itself, but down.
    const wentUp = chat.scrollTop < lastTop
    atEnd = isComplete() && (toEnd() <= 2 || (!wentUp && (atEnd || toEnd() <= NEAR_PX)))
    lastTop = chat.scrollTop
    offerEnd()
  })
  selectElement('#chat-to-end')!.addEventListener('click', stickToBottom)
  // Pictures load and the keyboard comes while the end is in view.
  messages.addEventListener('load', scrollChatToEnd, true)
  if (!('ResizeObserver' in window)) return
  // A short chat that takes the place of a long one need not scroll.
  const observer = new ResizeObserver(() => {
    scrollChatToEnd()
    offerEnd()
  })
  observer.observe(chat)
  observer.observe(messages)
  observer.observe(selectElement('#lockdown-banner')!)
}
