import { inputSchema, type LocalTool, NO_INPUT, type ToolInput } from '#src/agent/tools/local-tool-rules'
import type { ToolContext } from '#src/agent/types'
import type { Runtime } from '#src/runtime/runtime'
import { SHOPPING_WORDS } from '../wallet/wallet-rules'
import { shopCategoryIds } from './category-rules'
import type { ShopVisit } from './shop'

const hasMinor = (rt: Runtime, { roleId, participantIds = [] }: ToolContext): boolean =>
  [roleId, ...participantIds].some((id) => rt.roles.isWithMinor(id))

const inShop = (rt: Runtime, action: keyof ShopVisit) => async (input: ToolInput, context: ToolContext) => {
  const { createShopVisit } = await import('./shop')
  return createShopVisit(rt, context.roleId, hasMinor(rt, context))[action](input)
}

const text = (description: string) => ({ type: 'string', description })
const number = (description: string) => ({ type: 'number', description })

const browseSchema = (withMinor: boolean) =>
  inputSchema({
    query: text('搜索词，比如“口红”“耳机”'),
    cat: text(`品类 id：${shopCategoryIds(withMinor).join('/')}`),
    limit: number('最多看几件，默认 10，最多 30'),
  })

const listingSchema = (withMinor: boolean) =>
  inputSchema(
    {
      name: text('商品名称'),
      desc: text('一句话介绍'),
      price: number('虚构的价格，1 到 9999'),
      cat: text(`品类 id，必须是这些之一：${shopCategoryIds(withMinor).join('/')}`),
      emoji: text('一个 emoji 做图标，不填就按品类选'),
    },
    ['name', 'desc', 'price', 'cat'],
  )

const LISTING =
  '把一件你自己想出来的新商品上架到商城，所有角色和用户都看得到，也能加进购物车。想到好玩的点子，或者剧情里你要卖点什么时用。名称、介绍和价格由你定，合你的人设和眼下的情境就好；只是故事，没有真实交易。只有你自己能用 shop_unlist_product 把它下架。'

const MINORS_BROWSE = '逛商城的人里有人还没有成年，不要上架任何与性有关的东西。'

export const createShopTools = (rt: Runtime): LocalTool[] => {
  const onThePhone = { offered: () => rt.records.settings().aiPhoneEnabled, inTurn: SHOPPING_WORDS }
  const minorsBrowse = () => rt.records.settings().profiles.some(({ id }) => rt.roles.isWithMinor(id))
  return [
    {
      ...onThePhone,
      name: 'shop_browse_products',
      title: '逛一逛小手机里的商城',
      description:
        '搜索或随便逛逛小手机里的商城：固定的商品和大家上架的商品都在里面，所有人看到的是同一个商城。想把某件东西加进购物车之前先用它，能查到商品的 id、名称、价格和品类。',
      ability:
        '你的小手机里有一个商城：用 shop_browse_products 逛和搜，看中的用 shop_add_to_cart 放进自己的购物车，顺手写一句为什么。这个购物车 TA 也能往里放东西；TA 说给你加了什么，就用 shop_view_cart 看一眼。',
      inputSchema: browseSchema(false),
      textsFor: (context) => ({ inputSchema: browseSchema(hasMinor(rt, context)) }),
      run: inShop(rt, 'browse'),
    },
    {
      ...onThePhone,
      name: 'shop_view_cart',
      title: '查看自己购物车里有什么',
      description:
        '看看你自己的购物车里现在有什么，连同数量、小计和总价。你用 shop_add_to_cart 加的，和用户在你手机的商城里亲手加的，都在这同一个购物车里。想确认一下，或者用户说往里放了东西时用。',
      inputSchema: NO_INPUT,
      run: inShop(rt, 'viewCart'),
    },
    {
      ...onThePhone,
      name: 'shop_add_to_cart',
      title: '把商城里的商品加进购物车',
      description:
        '把商城里的一件商品放进你自己的购物车，productId 先用 shop_browse_products 查到。可以附一句为什么想要、想买给谁。只是你自己的心愿，没有真实交易，也不花钱；加不加由你。',
      inputSchema: inputSchema(
        {
          productId: text('商品 id，原样传入：固定商品是数字字符串，角色上架的以 c 开头'),
          qty: number('数量，默认 1'),
          comment: text('一句备注：为什么想要，或者想买给谁'),
        },
        ['productId'],
      ),
      run: inShop(rt, 'addToCart'),
    },
    {
      ...onThePhone,
      name: 'shop_list_product',
      title: '在商城上架一件新商品',
      description: LISTING,
      ability:
        '剧情走到那里时，你可以用 shop_list_product 往大家共用的商城里上架新商品，名称、介绍和价格都由你来想；shop_unlist_product 只能下架你自己上架的。',
      inputSchema: listingSchema(false),
      textsFor: (context) => ({
        description: LISTING + (minorsBrowse() ? MINORS_BROWSE : ''),
        inputSchema: listingSchema(hasMinor(rt, context)),
      }),
      run: inShop(rt, 'list'),
    },
    {
      ...onThePhone,
      name: 'shop_unlist_product',
      title: '下架自己上架过的商品',
      description: '把你自己用 shop_list_product 上架过的商品下架。固定的商品和别人上架的，你动不了。',
      inputSchema: inputSchema({ productId: text('shop_list_product 返回的商品 id') }, ['productId']),
      run: inShop(rt, 'unlist'),
    },
  ]
}

export const createUserCartTool = (rt: Runtime): LocalTool => ({
  name: 'view_user_shop_cart',
  title: '查看用户的商城购物车',
  description:
    '查看用户在「我的商城」的购物车里放了哪些商品、各几件、一共多少钱。只是这台设备上的模拟商城，没有真实的订单和付款。用户说起自己的购物车，或者想让你看看时用。',
  inputSchema: NO_INPUT,
  inTurn: SHOPPING_WORDS,
  run: inShop(rt, 'viewUserCart'),
})
