import { readFileBytes } from '#src/ui/controls/files'
import { phone } from '#src/ui/phone'
import { isIosFloralHome } from '#src/ui/stored/floral-home'
import type { WidgetScope } from '../../types'
import type { EarWidgetHost } from '../host/host-types'
import { createDesignBanner } from './design-banner'
import { type BgChange, undoBg } from './page-backgrounds'

/** What a role has changed last. */
export interface DesignAction {
  characterId: string
  name: string
  /** The home that was changed; the layout comes back nowhere else. */
  scope: WidgetScope
  layout: boolean
  bgs: BgChange[]
  summary: string
  /** What the banner says. Empty once the user has closed it; the role can still take the change back. */
  banner: string
}

/** A picture as it is stored: WebKit cannot always keep a blob. */
type Stored = Omit<DesignAction, 'bgs'> & {
  bgs: (Omit<BgChange, 'before'> & {
    before: Omit<BgChange['before'], 'blob'> & { picture: { type: string; bytes: ArrayBuffer } | null }
  })[]
}

const toStored = async (action: DesignAction): Promise<Stored> => {
  const bgs = action.bgs.map(async ({ before: { blob, ...before }, left }) => {
    const picture = blob && { type: blob.type, bytes: await readFileBytes(blob) }
    return { before: { ...before, picture }, left }
  })
  return { ...action, bgs: await Promise.all(bgs) }
}

const fromStored = ({ bgs, ...action }: Stored): DesignAction => ({
  ...action,
  bgs: bgs.map(({ before: { picture, ...before }, left }) => ({
    before: { ...before, blob: picture && new Blob([picture.bytes], { type: picture.type }) },
    left,
  })),
})

interface Events {
  /** The home may look different now. */
  changed(): void
  /** The user has taken a change back. */
  undone(action: DesignAction): void
  toast(text: string): void
}

/** Keeps the last change of a role and what was there before it, also over a restart, and offers the user to take it back. */
export const createWayBack = (host: EarWidgetHost, { changed, undone, toast }: Events) => {
  const shelf = phone().shelf<Stored>('vemo-home-change', 'changes')
  const showBanner = createDesignBanner()
  let last: DesignAction | null = null
  let storing: Promise<unknown> = Promise.resolve()

  const isItsHome = ({ scope }: DesignAction) => scope.themeId === host.scope().themeId

  /** It stands on the home that was changed, and waits while another one is shown. */
  const draw = () => {
    const action = last?.banner && !isIosFloralHome() && isItsHome(last) ? last : null
    showBanner(
      action && {
        ...action,
        text: action.banner,
        undo: () => void undoByUser(action),
        close: () => keep({ ...action, banner: '' }),
      },
    )
  }

  const keep = (action: DesignAction | null) => {
    last = action
    draw()
    const store = async () => {
      if (!action) return shelf.remove('last')
      const stored = await toStored(action)
      return shelf.update('last', () => stored)
    }
    storing = storing.then(store).catch((error) => console.warn('[home-agent]', error))
  }

  const withoutLayout = (action: DesignAction): DesignAction | null =>
    action.bgs.length ? { ...action, layout: false } : null

  /** What could not be taken back now can be tried again; not so a background in whose place the user has put another. */
  const undo = async (action: DesignAction): Promise<{ undone: boolean; left: DesignAction | null }> => {
    if (isIosFloralHome()) return { undone: false, left: action }
    const failed: BgChange[] = []
    let isUndone = false
    for (const change of [...action.bgs].reverse()) {
      try {
        if (await undoBg(change)) isUndone = true
      } catch {
        failed.unshift(change)
      }
    }
    const hasRestored = action.layout && isItsHome(action) && host.restore('undo')
    const rest = { ...action, bgs: failed }
    const left = rest.layout && !hasRestored ? rest : withoutLayout(rest)
    if (last === action) keep(left)
    // Another role has put the layout back that this one had replaced.
    else if (hasRestored && last?.layout && isItsHome(last)) keep(withoutLayout(last))
    changed()
    return { undone: isUndone || hasRestored, left }
  }

  const undoByUser = async (action: DesignAction) => {
    showBanner(null)
    const result = await undo(action)
    const isWhole = result.undone && !result.left
    toast(isWhole ? '已撤销，换回原来的样子' : '没能撤销，可能已经改过别的了')
    if (isWhole) undone(action)
  }

  return {
    last: () => last,
    keep,
    draw,
    undo: async (action: DesignAction) => (await undo(action)).undone,
    /** After a restart. */
    async recall() {
      const stored = await shelf.read('last').catch(() => undefined)
      if (stored && !last) last = fromStored(stored)
      draw()
    },
  }
}
