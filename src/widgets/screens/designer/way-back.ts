import { readFileBytes } from '#src/ui/controls/files'
import { phone } from '#src/ui/phone'
import { isIosFloralHome } from '#src/ui/stored/floral-home'
import { lookOf } from '../../history-rules'
import type { WidgetScope } from '../../types'
import type { EarWidgetHost } from '../host/host-types'
import { createDesignBanner } from './design-banner'
import { type BgChange, undoBg } from './page-backgrounds'

/** What a role has changed last. */
export interface DesignAction {
  characterId: string
  name: string
  /** The reply that asked for it. */
  messageId: string
  /** The home that was changed; the layout comes back nowhere else. */
  scope: WidgetScope
  layout: boolean
  /** What the layout looked like before and after. Changes from an older version do not know. */
  looks?: { before: string; after: string }
  /** The role only went back by one layout. When it does so again, it looks for an older one. */
  isStepBack?: boolean
  bgs: BgChange[]
  summary: string
  /** What the banner says. Empty once the user has closed it; the role can still take the change back. */
  banner: string
  /** The same role's change, which the person had built on. It counts again once this one is taken back. */
  earlier?: DesignAction
}

/** A picture as it is stored: WebKit cannot always keep a blob. */
type Stored = Omit<DesignAction, 'bgs' | 'earlier'> & {
  bgs: (Omit<BgChange, 'before'> & {
    before: Omit<BgChange['before'], 'blob'> & { picture: { type: string; bytes: ArrayBuffer } | null }
  })[]
  earlier?: Stored
}

const toStored = async ({ earlier, ...action }: DesignAction): Promise<Stored> => {
  const bgs = action.bgs.map(async ({ before: { blob, ...before }, left }) => {
    const picture = blob && { type: blob.type, bytes: await readFileBytes(blob) }
    return { before: { ...before, picture }, left }
  })
  return { ...action, bgs: await Promise.all(bgs), earlier: earlier && (await toStored(earlier)) }
}

const fromStored = ({ bgs, earlier, ...action }: Stored): DesignAction => ({
  ...action,
  earlier: earlier && fromStored(earlier),
  bgs: bgs.map(({ before: { picture, ...before }, left }) => ({
    before: { ...before, blob: picture && new Blob([picture.bytes], { type: picture.type }) },
    left,
  })),
})

/** What one reply has asked for is one change, and is taken back as one. */
const joined = (one: DesignAction, more: DesignAction): DesignAction => {
  const layout = one.layout || more.layout
  const looks = one.looks && more.looks ? { ...more.looks, before: one.looks.before } : (one.looks ?? more.looks)
  const bgs = [...one.bgs, ...more.bgs]
  const done = !layout ? '给你换了背景' : bgs.length ? '帮你改了首页和背景' : '帮你改了首页'
  return {
    ...more,
    ...{ layout, looks, bgs, isStepBack: one.isStepBack && more.isStepBack },
    summary: `${one.summary}、${more.summary}`,
    banner: more.name + done,
  }
}

const withoutLayout = (action: DesignAction): DesignAction | null =>
  action.bgs.length ? { ...action, layout: false, looks: undefined } : null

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

  /** The home looks as before, by whoever's hand, or so much has come since that nobody can go back there. */
  const isOver = ({ looks }: DesignAction) =>
    !!looks &&
    (lookOf(host.saved()) === looks.before || !host.history().some((layout) => lookOf(layout) === looks.before))

  const follow = () => {
    if (last && isItsHome(last) && isOver(last)) keep(withoutLayout(last) ?? last.earlier ?? null)
    else draw()
  }

  /** What the person has arranged since goes back first and alone: the role's layout is there again. */
  const undoEdit = (action: DesignAction, reason: 'restore' | 'undo'): boolean => {
    const { looks } = action
    return !!looks && isItsHome(action) && lookOf(host.saved()) !== looks.after && host.restore(reason, looks.after)
  }

  /** What could not be taken back now can be tried again; not so a background in whose place the user has put another. */
  const undo = async (action: DesignAction): Promise<{ undone: boolean; left: DesignAction | null }> => {
    if (isIosFloralHome()) return { undone: false, left: action }
    const isLast = last === action
    if (isLast) last = null
    draw()
    const failed: BgChange[] = []
    let isUndone = false
    for (const change of [...action.bgs].reverse()) {
      try {
        if (await undoBg(change)) isUndone = true
      } catch {
        failed.unshift(change)
      }
    }
    const hasRestored = action.layout && isItsHome(action) && host.restore('undo', action.looks?.before)
    const rest = { ...action, bgs: failed }
    const left = rest.layout && !hasRestored ? rest : withoutLayout(rest)
    if (isLast && !last) keep(left ?? action.earlier ?? null)
    changed()
    return { undone: isUndone || hasRestored, left }
  }

  const undoByUser = async (action: DesignAction) => {
    if (undoEdit(action, 'restore')) return toast(`已回到${action.name}改完的样子，再点「撤销」换回原来的`)
    const result = await undo(action)
    const isWhole = result.undone && !result.left
    toast(isWhole ? '已撤销，换回原来的样子' : '没能撤销，可能已经改过别的了')
    if (isWhole) undone(action)
  }

  const add = (action: DesignAction) => keep(last?.messageId === action.messageId ? joined(last, action) : action)

  return {
    last: () => last,
    add,
    /** The home has changed. */
    follow,
    /** A role takes back its own last change of this home, or else goes back by one layout. The user can undo that too. */
    async undoByRole(step: DesignAction): Promise<boolean> {
      const design = last?.isStepBack ? last.earlier : last
      const isOwn = design?.characterId === step.characterId && isItsHome(design)
      const action = isOwn ? design : step
      const before = lookOf(host.saved())
      const earlier = undoEdit(action, 'undo') ? action : undefined
      const { undone: isUndone, left } = earlier ? { undone: true, left: null } : await undo(action)
      const after = lookOf(host.saved())
      if (isUndone && !left && isItsHome(step) && after !== before) add({ ...step, looks: { before, after }, earlier })
      return isUndone
    },
    /** After a restart. */
    async recall() {
      const stored = await shelf.read('last').catch(() => undefined)
      if (stored && !last) last = fromStored(stored)
      follow()
    },
  }
}
