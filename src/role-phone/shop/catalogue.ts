import type { ShopProduct } from '../types'
import { SHOP_TABLE } from './shop-table'

const SHOP_CATEGORY_BACKGROUNDS: Record<string, string> = {
  clothing: '#ffecd2,#fcb69f',
  shoes: '#a1c4fd,#c2e9fb',
  cosmetics: '#fbc2eb,#f6d5f7',
  lipstick: '#f093fb,#f5576c',
  bracelet: '#d4a574,#c49a6c',
  necklace: '#e0c3fc,#d5b3f5',
  gold: '#f7d794,#f5cd79',
  ring: '#dfe6e9,#b2bec3',
  choker: '#636e72,#2d3436',
  jewelry: '#c4b5fd,#a78bfa',
  lingerie: '#434343,#636e72',
  toys: '#a18cd1,#fbc2eb',
  bags: '#ffd89b,#f7c59f',
  home: '#d4fc79,#96e6a1',
  digital: '#667eea,#764ba2',
  daily: '#c1dfc4,#deecdd',
  props: '#fccb90,#d57eeb',
}

const SHOP_PRODUCT_PHOTOS: Record<string, string> = {
  'necklace::抱月淡水珍珠锁骨链': '/shop-photos/necklace-moon.jpg',
  'lingerie::苹果花墨绿缎面系带晨袍': '/shop-photos/lingerie-robe.jpg',
  'lingerie::雾蓝小星星翻领睡衣': '/shop-photos/lingerie-pajamas.jpg',
  'lingerie::香槟色蕾丝边吊带睡裙': '/shop-photos/lingerie-slip.jpg',
  'lingerie::樱粉吊带短裤两件套': '/shop-photos/lingerie-camisole.jpg',
  'lingerie::酒红缎面蝴蝶结礼盒装': '/shop-photos/lingerie-ribbon.jpg',
  'props::好梦真丝眼罩羽毛套装': '/shop-photos/props-mask.jpg',
}

export const backgroundOf = (cat: string): string =>
  `linear-gradient(135deg,${SHOP_CATEGORY_BACKGROUNDS[cat] ?? '#e0e0e0,#bdbdbd'})`

const tagOf = (flags: string): string => ['hot', 'new', 'sale'].find((tag) => flags.includes(tag[0]!)) ?? ''

const buildShopCatalogue = (): ShopProduct[] =>
  Object.entries(SHOP_TABLE)
    .flatMap(([cat, rows]) => rows.map((row) => ({ cat, row })))
    .map(({ cat, row: [name, desc, price, emoji, sold, flags] }, at) => ({
      id: at + 1,
      cat,
      name,
      desc,
      price,
      emoji,
      sold,
      tag: tagOf(flags),
      byr: flags.includes('b'),
      bg: backgroundOf(cat),
      img: SHOP_PRODUCT_PHOTOS[`${cat}::${name}`] ?? '',
    }))

export const SHOP_CATALOGUE = buildShopCatalogue()
