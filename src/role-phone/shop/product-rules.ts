import { bareText } from '#src/runtime/basics/text-rules'
import type { ShopCartRow, ShopProduct } from '../types'
import { ADULT_CATEGORIES } from './category-rules'

/** Anybody may list anything under any category, so the words count too. In doubt a thing is for adults. */
const INTIMATE_WORDS = [
  '情趣 成人 私密 性感 性爱 性用品 性玩具 色情 情色 情欲 催情 春药 调情 挑逗 诱惑 十八禁 18禁 r18',
  '做爱 爱爱 上床 床上运动 房事 前戏 高潮 自慰 口交 肛 乳头 乳夹 阴茎 阴道 阴蒂 阳具 私处 裸照 裸体 全裸',
  '避孕 安全套 润滑液 润滑剂 跳蛋 震动棒 振动棒 按摩棒 飞机杯 充气娃娃',
  '内衣 内裤 文胸 胸罩 丁字裤 开裆 吊带袜 网袜 透视装 调教 捆绑 束缚 口球 口塞 手铐 皮鞭 贞操 项圈',
  'sex erotic porn nsfw nude bdsm bondage fetish condom dildo vibrator lingerie',
].flatMap((line) => line.split(' '))

export const hasIntimateWords = (text: string): boolean => {
  const bare = bareText(text.normalize('NFKC'))
  return text.includes('🔞') || INTIMATE_WORDS.some((word) => bare.includes(word))
}

export const isIntimate = ({ cat = '', name, desc = '', emoji }: ShopProduct): boolean =>
  ADULT_CATEGORIES.includes(cat) || [name, desc, emoji].some(hasIntimateWords)

/** 876, 2.4k, 1.5万. */
export const compactCount = (count: number): string => {
  if (count >= 10_000) return `${(count / 10_000).toFixed(1)}万`
  return count >= 1000 ? `${(count / 1000).toFixed(1)}k` : String(count)
}

export const cartSums = (rows: Pick<ShopCartRow, 'qty' | 'subtotal'>[]) => ({
  count: rows.reduce((sum, { qty }) => sum + qty, 0),
  total: rows.reduce((sum, { subtotal }) => sum + subtotal, 0),
})

/** Of the page's window: a cart or the catalogue is another now. */
export const SHOP_CHANGED = 'vemo-shop-changed'
