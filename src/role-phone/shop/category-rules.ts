/** The first is only a tab: no product is of it. */
const SHOP_CATEGORIES = [
  { id: 'all', name: '推荐', icon: '🔥' },
  { id: 'clothing', name: '服装', icon: '👗' },
  { id: 'shoes', name: '鞋子', icon: '👠' },
  { id: 'cosmetics', name: '化妆品', icon: '💄' },
  { id: 'lipstick', name: '口红', icon: '💋' },
  { id: 'bracelet', name: '手串', icon: '📿' },
  { id: 'necklace', name: '项链', icon: '✨' },
  { id: 'gold', name: '黄金', icon: '🪙' },
  { id: 'ring', name: '戒指', icon: '💍' },
  { id: 'choker', name: '项圈', icon: '🖤' },
  { id: 'jewelry', name: '首饰', icon: '💎' },
  { id: 'lingerie', name: '内衣睡衣', icon: '🎀' },
  { id: 'toys', name: '私密好物', icon: '💜' },
  { id: 'bags', name: '包包', icon: '👜' },
  { id: 'home', name: '家纺家居', icon: '🛏️' },
  { id: 'digital', name: '数码配件', icon: '🎧' },
  { id: 'daily', name: '个护日用', icon: '🧴' },
  { id: 'props', name: '道具', icon: '🎭' },
]

/** Some or all of their products are for adults, so they are closed as a whole wherever a minor takes part. */
export const ADULT_CATEGORIES = ['choker', 'lingerie', 'toys', 'props']

export const productCategories = (withMinor = false) =>
  SHOP_CATEGORIES.slice(1).filter(({ id }) => !(withMinor && ADULT_CATEGORIES.includes(id)))

export const shopCategoryIds = (withMinor = false): string[] => productCategories(withMinor).map(({ id }) => id)
