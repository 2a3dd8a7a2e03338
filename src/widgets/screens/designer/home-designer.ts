import { cutText } from '#src/runtime/basics/text-rules'
import { messageOf } from '#src/runtime/basics/value-rules'
import { agent, findRole } from '#src/ui/agent'
import { phone } from '#src/ui/phone'
import { afterReady } from '#src/ui/ready'
import { backgroundMention, backgroundWish } from '../../design/background-wish-rules'
import { type CheckedDesign, layoutSignature } from '../../design/design-rules'
import { DEFAULT_BG, HOME_PAGE_NAMES } from '../../design/home-marker-rules'
import { lookOf } from '../../history-rules'
import type { DesignImage, EarWidget, EarWidgetLayout, HomeDesignRequest, ScopeTicket } from '../../types'
import type { EarWidgetHost, WidgetEditor } from '../host/host-types'
import { askForDesign } from './ask-design'
import { createHomeState } from './home-state'
import { changeBg, NO_PICTURES } from './page-backgrounds'
import { fetchDesignImage, isImageCode } from './pictures'
import { tellOfUserChanges } from './user-changes'
import { createWayBack, type DesignAction } from './way-back'

type Request<Kind extends HomeDesignRequest['kind'] = HomeDesignRequest['kind']> = HomeDesignRequest & { kind: Kind }

const BUSY = 'TA 正在手动编辑首页'

export interface HomeDesigner {
  /** Carries out what roles have asked for; resolves when all is done. */
  drain(): Promise<void>
  lastAction(): DesignAction | null
  describe(): string
}

const reasonOf = (error: unknown): string => cutText(messageOf(error) || '出错了', 40)

/** Changes the iPhone's home as roles ask for it, and tells them what has become of it. */
export const createHomeDesigner = (host: EarWidgetHost, { toast }: Pick<WidgetEditor, 'toast'>): HomeDesigner => {
  const state = createHomeState(host)
  let chain = Promise.resolve()

  const note = (text: string, key: string, profileId?: string) =>
    void agent()
      .noteHomeChange({ text, key, profileId })
      .catch(() => {})
  const tellRole = ({ characterId }: Pick<Request, 'characterId'>, text: string) =>
    note(text, 'agent-result', characterId)

  const wayBack = createWayBack(host, {
    changed: () => void state.publish(),
    undone: (action) =>
      tellRole(action, `TA 撤销了你刚才的改动（${action.summary}），换回了原来的样子。别急着再改回去`),
    toast,
  })

  const newAction = ({ characterId, name, messageId }: Request, changes: Partial<DesignAction>): DesignAction => ({
    characterId,
    name,
    messageId,
    scope: host.scope(),
    layout: false,
    bgs: [],
    summary: '',
    banner: '',
    ...changes,
  })

  const finish = (request: Request, changes: Partial<DesignAction>) => {
    wayBack.add(newAction(request, changes))
    void state.publish()
  }

  /* ---------- what roles ask for ---------- */

  const undo = async (request: Request<'undo'>) => {
    const banner = `${request.name}把首页换回了上一版`
    const step = newAction(request, { layout: true, isStepBack: true, summary: '首页换回上一版', banner })
    if (!(await wayBack.undoByRole(step))) {
      return tellRole(request, '你想撤销首页的改动，但已经没有可以换回的版本了。')
    }
    toast(banner)
    tellRole(request, '你把 TA 的首页换回了上一版，已经生效。')
  }

  const setPageBg = async (request: Request<'bg'>, ticket: ScopeTicket) => {
    const { name, page, code } = request
    const place = HOME_PAGE_NAMES[page]
    try {
      const change = await changeBg(host, { request, page, wish: code, ticket })
      if (!change) return tellRole(request, `TA 的${place}页本来就是主题默认背景，不用去掉。`)
      const toDefault = code === DEFAULT_BG
      finish(request, {
        bgs: [change],
        summary: `${place}背景${toDefault ? '换回了主题默认' : `换成了 ${code}`}`,
        banner: toDefault ? `${name}把${place}页的背景换回了默认` : `${name}给你换了${place}页的背景`,
      })
      tellRole(
        request,
        toDefault
          ? `你把 TA 的${place}页背景换回了主题默认，已经生效，TA 可以撤销。`
          : `你把 TA 的${place}页背景换成了图片 ${code}，已经生效，TA 能看到，也可以撤销。`,
      )
    } catch (error) {
      const reason = reasonOf(error)
      toast(`${name}想换${place}页的背景，但没换成：${reason}`)
      tellRole(request, `你想把 TA 的${place}页背景换成 ${code}，但没换成（${reason}），背景没变。`)
    }
  }

  /** Puts the role's pictures where the design names their codes. */
  const importPictures = async ({ items }: EarWidgetLayout, images: DesignImage[]) => {
    const codes = new Set(items.flatMap(({ media }) => (media && isImageCode(media.assetId) ? media.assetId : [])))
    const imported = new Map<string, string>()
    for (const code of codes) {
      const picture = await fetchDesignImage(code, images, host.media)
        .then(host.media.importImage)
        .catch(() => null)
      if (picture) imported.set(code, picture.assetId)
    }
    const fill = (widget: EarWidget): EarWidget => {
      if (!widget.media || !codes.has(widget.media.assetId)) return widget
      const assetId = imported.get(widget.media.assetId)
      return { ...widget, media: assetId ? { ...widget.media, assetId } : null }
    }
    return {
      items: items.map(fill),
      imported: [...imported.values()],
      missing: [...codes].filter((code) => !imported.has(code)),
    }
  }

  const isAsBefore = ({ updatedAt }: EarWidgetLayout) => !host.isEditing() && host.current().updatedAt === updatedAt

  /** What the design and the instruction together want of the background. */
  const changeDesignedBg = async (
    request: Request<'design'>,
    { background }: CheckedDesign,
    images: DesignImage[],
    ticket: ScopeTicket,
  ) => {
    const { instruction } = request
    const codes = images.map(({ code }) => code)
    const wish = backgroundWish(instruction, codes, background)
    if (!wish) {
      const unclear = images.length ? '没有找到要换成哪张图，要写清楚图片编号' : NO_PICTURES
      return { problem: backgroundMention(instruction) === 'wanted' ? unclear : '' }
    }
    try {
      const change = await changeBg(host, { request, page: 'ear', wish, ticket })
      if (!change) return { problem: '', wasDefault: true }
      return { change, problem: '', told: wish === DEFAULT_BG ? '换回主题默认' : `换成 ${wish}` }
    } catch (error) {
      return { problem: reasonOf(error) }
    }
  }

  const applyDesign = async (
    request: Request<'design'>,
    design: CheckedDesign,
    { current, images, ticket }: { current: EarWidgetLayout; images: DesignImage[]; ticket: ScopeTicket },
  ) => {
    const { name, instruction } = request
    const { items, imported, missing } = await importPictures(design.config, images)
    try {
      if (!findRole(request.characterId)) return
      if (!host.isCurrent(ticket)) throw new Error('TA 中途换了主题')
      if (!isAsBefore(current)) throw new Error(BUSY)
      const config = { ...design.config, items }
      const wantsLayout = layoutSignature(config) !== layoutSignature(current)
      const bg = await changeDesignedBg(request, design, images, ticket)
      const layout = wantsLayout && isAsBefore(current) && host.applyAi(config)
      if (wantsLayout && !layout && !bg.change) throw new Error('保存失败')

      if (!layout && !bg.change) {
        const wantsPicture = /图|照片/.test(instruction) || backgroundMention(instruction) === 'wanted'
        const reason =
          bg.problem ||
          (bg.wasDefault && '耳边本来就是主题默认背景') ||
          (!images.length &&
            wantsPicture &&
            `${name}没有可用的图片（他的图库是空的，或者关了「允许他更换头像和背景」）`) ||
          (design.problems.includes('asset-unknown') && '他点的图不在可用图片里') ||
          '设计出来的布局和现在一样'
        toast(`${name}想改首页，但这次没有变化：${reason}`)
        return tellRole(request, `你想按「${instruction}」改 TA 的首页，但这次首页没有任何变化（${reason}）。`)
      }

      const summary = [layout && '首页布局', bg.change && `耳边背景（${bg.told}）`].filter(Boolean).join('和')
      const done = bg.change ? (layout ? '帮你改了首页和背景' : '给你换了耳边的背景') : '帮你改了首页'
      const looks = layout ? { before: lookOf(host.history()[0]!), after: lookOf(host.saved()) } : undefined
      finish(request, { layout, looks, bgs: bg.change ? [bg.change] : [], summary, banner: name + done })
      if (bg.problem) toast(`背景没换成：${bg.problem}`)
      tellRole(
        request,
        [
          `你按「${instruction}」改了 TA 的首页，已经生效（TA 可以撤销）：改了${summary}。`,
          bg.problem && `背景没换成（${bg.problem}）。`,
          missing.length > 0 && `图片 ${missing.join('、')} 读不到，没放上。`,
          `现在：${state.describe()}`,
        ]
          .filter(Boolean)
          .join(''),
      )
    } finally {
      host.media.release(imported)
    }
  }

  const design = async (request: Request<'design'>) => {
    try {
      if (!agent().hasDesignModel()) throw new Error('还没有配置模型')
      const ticket = host.ticket()
      const current = host.current()
      const images = agent().homeDesignImages(request.characterId)
      const answer = await askForDesign(host, { request, current, images })
      await applyDesign(request, answer, { current, images, ticket })
    } catch (error) {
      const { instruction } = request
      tellRole(request, `你想按「${instruction}」改 TA 的首页，但没改成（${reasonOf(error)}），首页还是原来的样子。`)
    }
  }

  const handle = (request: HomeDesignRequest, ticket: ScopeTicket) => {
    if (!findRole(request.characterId)) return
    if (!host.isCurrent(ticket)) {
      return tellRole(request, '首页主题已切换或正在使用固定主题，本次修改已取消，原配置没有变化。')
    }
    if (host.isEditing()) return tellRole(request, `你刚才想改 TA 的首页 / 背景，但 ${BUSY}，这次没有改。`)
    if (request.kind === 'undo') return undo(request)
    return request.kind === 'bg' ? setPageBg(request, ticket) : design(request)
  }

  const drain = () => {
    const ticket = host.ticket()
    for (const request of agent().takeHomeDesignRequests()) {
      chain = chain.then(() => handle(request, ticket)).catch((error) => console.error('[home-agent]', error))
    }
    return chain
  }

  // Not before: what is published before the records are read would be saved over them.
  afterReady(() => {
    tellOfUserChanges(host, note)
    host.onChange(() => {
      wayBack.follow()
      void state.publish()
    })
    phone().events.on('vemo-theme-bg-changed', state.publish)
    phone().events.on('vemo-home-design', () => void drain())
    let waiting: ReturnType<typeof setTimeout> | undefined
    phone().events.on('morvik-profile-changed', () => {
      clearTimeout(waiting)
      waiting = setTimeout(state.publish, 800)
    })
    void state.publish()
    chain = wayBack.recall()
    return drain()
  })

  return { drain, lastAction: wayBack.last, describe: state.describe }
}
