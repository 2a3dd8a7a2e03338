import type { Answer, Question } from '../../answer'
import { valuesOf, type Wish } from './phone-wishes'

const FILL_CART = /[加放].{0,3}购物车|挑一?[件个样]/

const quoted = (message: string) => message.match(/[「“](.+?)[」”]/)?.[1]

const searchIn = (message: string) =>
  quoted(message) ?? message.match(/口红|耳机|围巾|项链|戒指|手串|抱枕|夜灯|衬衫|鞋|包|杯/)?.[0] ?? ''

const namesIn = (result: string) => valuesOf(result, 'name').slice(0, 3).join('、')

export const SHOP_WISHES: Wish[] = [
  {
    message: /上架|卖点|开个?店/,
    tool: 'shop_list_product',
    args: (message) => ({
      name: quoted(message) ?? '陪你坐一下午的热茶',
      desc: '凉了可以续，不限次数',
      price: 1,
      cat: 'home',
      emoji: '☕',
    }),
    done: (result) => `「${valuesOf(result, 'name')}」上架了，等你来买。`,
  },
  {
    message: FILL_CART,
    tool: 'shop_browse_products',
    args: (message) => ({ query: searchIn(message) }),
    done: (result) => valuesOf(result, 'product').map((name) => `「${name}」放进购物车了。`)[0] ?? '没看到合适的。',
  },
  {
    message: /我的购物车/,
    tool: 'view_user_shop_cart',
    args: () => ({}),
    done: (result) => (namesIn(result) ? `${namesIn(result)}，眼光不错。` : '你的购物车还空着呢。'),
  },
  {
    message: /购物车/,
    tool: 'shop_view_cart',
    args: () => ({}),
    done: (result) => (namesIn(result) ? `里面有${namesIn(result)}。` : '还空着，你帮我挑一件？'),
  },
  {
    message: /商城|商店|逛店/,
    tool: 'shop_browse_products',
    args: (message) => ({ query: searchIn(message) }),
    done: (result) => (namesIn(result) ? `逛了一圈，看到${namesIn(result)}。` : '没看到合适的。'),
  },
]

/** Asked to fill its cart, the role browses first, and then takes the first thing it has found. */
export const takeFromShelf = ({ toolResults, tools }: Question, message: string): Answer | undefined => {
  const found = toolResults.at(-1) ?? ''
  const [productId] = found.includes('"products"') ? valuesOf(found, 'id') : []
  if (!productId || !FILL_CART.test(message) || !tools.some(({ name }) => name === 'shop_add_to_cart')) return
  return { toolCalls: [{ name: 'shop_add_to_cart', arguments: { productId, comment: '一看见就想到 TA' } }] }
}
