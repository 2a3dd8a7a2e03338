import { agent } from '#src/ui/agent'
import { pages } from '#src/ui/pages'
import { chatChoices } from '../../data-rules'
import { colorName } from '../../design/color-name-rules'
import { buildDesignPrompt } from '../../design/design-prompt-rules'
import {
  type CheckedDesign,
  checkDesignAnswer,
  type DesignResources,
  offeredPictures,
  parseDesignAnswer,
} from '../../design/design-rules'
import type { DesignImage, EarWidgetLayout, HomeDesignRequest } from '../../types'
import type { EarWidgetHost } from '../host/host-types'
import { buildContactSheet, type LabelledPicture } from './contact-sheet'
import { fetchDesignImage } from './pictures'

const DESIGN_TIMEOUT_MS = 60_000
const MOST_ON_SHEET = 19
const BACKGROUND = '现在的背景'

const imagesForSheet = (images: DesignImage[]): DesignImage[] => {
  const from = (source: DesignImage['source'], most: number) =>
    images.filter((image) => image.source === source).slice(-most)
  return [...from('gallery', 14), ...from('chat', 6)].slice(-MOST_ON_SHEET)
}

interface DesignTask {
  request: HomeDesignRequest & { kind: 'design' }
  current: EarWidgetLayout
  images: DesignImage[]
}

/** Lets a model lay out the home anew. Fails with words for the role that asked. */
export const askForDesign = async (
  host: EarWidgetHost,
  { request, current, images }: DesignTask,
): Promise<CheckedDesign> => {
  const ticket = host.ticket()
  const onSheet = imagesForSheet(images)
  const background = await pages.themeBackgrounds()?.getBgBlob('ear')
  const fetched = await Promise.all(
    onSheet.map(async ({ code }): Promise<LabelledPicture[]> => {
      const blob = await fetchDesignImage(code, images, host.media).catch(() => null)
      return blob ? [{ label: code, blob }] : []
    }),
  )
  const entries = [...(background ? [{ label: BACKGROUND, blob: background }] : []), ...fetched.flat()]
  const sheet = await buildContactSheet(entries).catch(() => ({ dataUrl: '', colors: new Map<string, string>() }))

  const { cache } = host
  const resources: DesignResources = {
    conversations: chatChoices(cache['recent-chat']?.entries ?? [], Date.now()),
    anniversaries: cache.anniversary?.items.map(({ id, title }) => ({ id, name: title })) ?? [],
    assets: offeredPictures({ current, images, onSheet, colors: sheet.colors, instruction: request.instruction }),
  }
  const hex = sheet.colors.get(BACKGROUND)
  const task = {
    config: current,
    resources,
    instruction: request.instruction,
    designer: request.name,
    background: background
      ? `自定义图片${hex ? `，主色 ${colorName(hex)}（${hex}）` : ''}`
      : '主题默认背景（没有图片）',
  }

  const limit = new AbortController()
  const timer = setTimeout(() => limit.abort(), DESIGN_TIMEOUT_MS)
  const ask = async (withSheet: boolean) => {
    const shown = withSheet && (hex ? 'background and images' : 'images')
    const { text } = await agent().designCompletion({
      ...buildDesignPrompt({ ...task, ...(shown && { sheet: shown }) }),
      signal: limit.signal,
      ...(withSheet && { image: sheet.dataUrl }),
    })
    return text
  }
  try {
    const answer = await ask(!!sheet.dataUrl).catch((error) => {
      // Not every model can look at a picture.
      if (limit.signal.aborted || !sheet.dataUrl) throw error
      return ask(false)
    })
    if (!host.isCurrent(ticket)) throw new Error('TA 中途换了主题')
    return checkDesignAnswer(current, parseDesignAnswer(answer), { resources, scope: host.scope(), now: Date.now() })
  } catch (error) {
    throw limit.signal.aborted ? new Error('等太久了') : error
  } finally {
    clearTimeout(timer)
  }
}
