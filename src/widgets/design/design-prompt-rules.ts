import { cutText } from '#src/runtime/basics/text-rules'
import type { EarWidgetLayout, WidgetSize } from '../types'
import { MAX_WIDGETS, WIDGET_KINDS, WIDGET_TONES } from '../widget-rules'
import { type DesignResources, normalizeDesignResources } from './design-rules'

const DESIGN_TEXT_MAX = 300

const SIZE_GUIDE: Record<WidgetSize, string> = {
  xs: '迷你：三分之一宽的小方块，一行三张，只放一眼能看完的东西',
  hs: '矮卡：半宽、只有小卡一半高，一行两张，适合快捷入口',
  s: '小：半宽方形，一行两张',
  tall: '竖卡：半宽、竖长（一张矮卡 + 一张小卡那么高），适合竖版照片、整月日历、长一点的日记；和矮卡 / 小卡在左右两列里一起排',
  bar: '细条：整行但很矮，适合一句消息 / 短句 / 横幅照片',
  m: '中：整行紧凑横卡',
  l: '大：整行、两张小卡高，只给照片和整月日历',
}

const TONES = Object.entries(WIDGET_TONES).map(([tone, look]) => `${tone}（${look}）`)

const FORMAT = {
  reply: '一句话说明改了什么（中文，30 字以内）',
  items: [{ id: '原 id 或 null', type: '组件类型', size: '尺寸', bind: {}, assetId: '可选', style: {} }],
  background: '可选',
}

const KINDS = Object.entries(WIDGET_KINDS).map(([type, { label, description, sizes, bind, media }]) => ({
  type,
  name: label,
  desc: description,
  sizes,
  ...(bind && { bind: [bind] }),
  ...(media && { image: true }),
}))

const SYSTEM = [
  '你是 Vemo App「耳边」首页的布局设计助手。用户用一句话描述想要的首页，你只返回一份首页小组件配置 JSON。',
  '规则：',
  `1. 只用下面列出的组件类型，尺寸只用该类型列出的那些；最多 ${MAX_WIDGETS} 个组件，同一类型可以重复。`,
  '2. items 的顺序就是从上到下。迷你一行排三张；细条、中、大各占一整行；连续的半宽卡（矮卡高 1 格，小 2 格，竖卡 3 格）依次放进两列里较短的一列。尽量让两列一样高，迷你凑满整行，例如 矮卡 → 竖卡 → 小。',
  '3. 保留原有组件时写它的 id，新加的组件 id 写 null。',
  '4. bind 只能用「可用内容」里的 id：recent-chat 用 conversationId，anniversary 用 anniversaryId。拿不准就不写 bind，组件会自动显示最新的。',
  '5. 图片只能用「可用图片」里的 id，绝不编造。不写 assetId 表示图片不变，写 null 表示去掉图片；要求里点名的编号（如 G2、C5）必须用上。',
  '   - 要去掉耳边背景，就在最外层写 background: "默认"。',
  '   - 要换耳边背景，必须在最外层写 background 和图片 id；照片已经和现在的背景相配，就不写这个字段。「可用图片」为空时不要用任何图片。',
  '   - 配色要协调：同色系，或者柔和的相邻色。照片和背景冲突时，连背景一起换成相配的（背景和照片不要用同一张），或者少放照片。每张图的色调写在「可用图片」的 name 里，有附图时看附图。',
  `6. 默认不写 style。只有用户明确要求时才写 {"tone": 一个值}，从这些里选：${TONES.join('、')}。不要写颜色值。`,
  '7. 不要编造内容：消息、日记、日期都由组件自己显示。',
  '审美：像精心排过的 iPhone 小组件页，不要塞满。通常 4–8 个组件；最多一张大图（尺寸为大、竖卡或中的照片），照片总共不超过两张；除照片外同一类型不重复；最重要的放最上面；tone 最多用在一两个组件上。',
  `8. 只返回一个 JSON 对象，不要代码块，不要解释，格式：${JSON.stringify(FORMAT)}`,
  '',
  '尺寸说明：',
  ...Object.entries(SIZE_GUIDE).map(([size, guide]) => `- ${size}：${guide}`),
  '',
  `可用组件：${JSON.stringify(KINDS)}`,
].join('\n')

const layoutForPrompt = ({ items }: Pick<EarWidgetLayout, 'items'>) =>
  items.map(({ id, type, size, bind, media, style }) => ({
    id,
    type,
    size,
    ...(Object.keys(bind).length > 0 && { bind }),
    ...(media && { assetId: media.assetId }),
    ...(style.tone && { style: { tone: style.tone } }),
  }))

interface DesignTask {
  config: Pick<EarWidgetLayout, 'items'>
  resources: DesignResources
  instruction: string
  /** The role that asks in the user's place. */
  designer: string
  /** What the page lies on now. */
  background: string
  /** What the attached picture shows, if there is one. */
  sheet?: 'images' | 'background and images'
}

/** Asks a model for a new home. */
export const buildDesignPrompt = ({
  config,
  resources,
  instruction,
  designer,
  background,
  sheet,
}: DesignTask): { system: string; prompt: string } => {
  const { assets, ...content } = normalizeDesignResources(resources)
  const parts = [
    `当前首页布局：${JSON.stringify(layoutForPrompt(config))}`,
    `现在的耳边背景：${cutText(background, 80)}`,
    sheet &&
      `附图：${sheet === 'images' ? '' : '左上角第一格是现在的耳边背景，其余'}每格是一张可用图片，格子下面写着它的编号。挑图、配色请看着附图来。`,
    `可用内容：${JSON.stringify(content)}`,
    `可用图片：${JSON.stringify(assets)}`,
    designer && `下面的要求是用户的角色「${cutText(designer, 20)}」在聊天里替用户提的，照着做就行。`,
    `这次的要求：${cutText(instruction, DESIGN_TEXT_MAX)}`,
  ]
  return { system: SYSTEM, prompt: parts.filter(Boolean).join('\n\n') }
}
