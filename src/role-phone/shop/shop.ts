import { countOf, type ToolInput } from '#src/agent/tools/local-tool-rules'
import { numberOf, textOf } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { ProductDraft, ProductId, ShopCartRow } from '../types'
import { createCart, roleKeeper, userKeeper } from './cart'
import { shopCategoryIds } from './category-rules'
import { cartSums } from './product-rules'
import { createShelves } from './shelves'

const OK = { ok: true } as const

/**
 * The shop as the screens use it. Where a role is asked for last, it is the one on whose phone the user
 * shops; without it, the active one.
 */
export const createShop = (rt: Runtime) => {
  const isWithMinor = (roleId = rt.roles.activeRoleId()) => rt.roles.isWithMinor(roleId)
  const shelves = (roleId?: string) => createShelves(rt, isWithMinor(roleId))
  const cartOf = (roleId: string) => createCart(rt, roleKeeper(rt, roleId), isWithMinor(roleId))
  const userCart = () => createCart(rt, userKeeper(rt), isWithMinor())

  const requireCart = (roleId: string) => {
    if (!rt.roles.findRole(roleId)) throw new Error('角色不存在')
    return cartOf(roleId)
  }

  const requireProduct = (id: ProductId, roleId?: string) => {
    const product = shelves(roleId).findProduct(id)
    if (!product) throw new Error('商品不存在')
    return product
  }

  const done = (saving: Promise<unknown>) => saving.then(() => OK)

  return {
    getShopProducts: (roleId?: string) => shelves(roleId).shopCatalogue(),
    getShopCart: (roleId: string) => cartOf(roleId).rowsWithComments(),
    getShopHistory: (roleId: string) => cartOf(roleId).footprints(),

    shopAddToCart(roleId: string, id: ProductId, qty: unknown = 1) {
      const product = requireProduct(id, rt.roles.findRole(roleId)?.id)
      return done(requireCart(roleId).add(product, countOf(qty, 1, Number.POSITIVE_INFINITY)))
    },
    shopChangeQty: (roleId: string, id: ProductId, delta: unknown) =>
      done(requireCart(roleId).changeQty(shelves(roleId).allowedId(id), numberOf(delta))),
    shopRemoveFromCart: (roleId: string, id: ProductId) => done(requireCart(roleId).remove(String(id))),
    shopSetComment: (roleId: string, id: ProductId, text: unknown) =>
      done(requireCart(roleId).setComment(shelves(roleId).allowedId(id), text)),
    shopCheckout: async (roleId: string) => ({ ...OK, ...(await requireCart(roleId).checkout()) }),
    shopClearHistory: (roleId: string) => done(requireCart(roleId).clearFootprints()),

    shopSetProductImage: (id: ProductId, picture: string, roleId?: string) =>
      done(shelves(roleId).setPicture(id, textOf(picture))),
    async listUserShopProduct(draft: ProductDraft, roleId?: string) {
      const name = rt.records.settings().character.userName || '我'
      return { ...OK, product: await shelves(roleId).list(draft, 'user', name, '品类不对') }
    },
    unlistUserShopProduct: (id: ProductId, roleId?: string) =>
      done(shelves(roleId).unlist(id, 'user', '没找到这件商品，或者不是你自己上架的')),

    getUserShopCart: () => userCart().rows(),
    userShopAddToCart: (id: ProductId) => done(userCart().add(requireProduct(id), 1)),
    userShopChangeQty: (id: ProductId, delta: unknown) =>
      done(userCart().changeQty(shelves().allowedId(id), numberOf(delta))),
  }
}

export type Shop = ReturnType<typeof createShop>

const itemOf = ({ id, name, price, qty, subtotal, comment }: ShopCartRow) => ({
  id: String(id),
  name,
  price,
  qty,
  subtotal,
  ...(comment !== undefined && { comment }),
})

const cartAnswer = (rows: ShopCartRow[]) => ({ ...OK, items: rows.map(itemOf), total: cartSums(rows).total })

/** The shop as a role uses it in its turn. The answers go to the model. */
export const createShopVisit = (rt: Runtime, roleId: string, withMinor: boolean) => {
  const { character } = rt.roles.requireActingRole(roleId)
  const shelves = createShelves(rt, withMinor)
  const cart = createCart(rt, roleKeeper(rt, roleId), withMinor)

  return {
    browse(input: ToolInput) {
      const category = textOf(input.cat).trim()
      const query = textOf(input.query).trim().toLowerCase()
      const products = shelves
        .shopCatalogue()
        .filter(({ cat }) => !category || cat === category)
        .filter(({ name, desc = '' }) => [name, desc].some((text) => text.toLowerCase().includes(query)))
        .slice(0, countOf(input.limit, 10, 30))
        .map(({ id, name, desc, price, cat }) => ({ id: String(id), name, desc, price, cat }))
      return { ...OK, products, ...(!products.length && { message: '没找到匹配的商品' }) }
    },

    viewCart() {
      const rows = cart.rowsWithComments()
      return {
        ...cartAnswer(rows),
        ...(!rows.length && { message: '购物车现在是空的' }),
        note: '付过款的不会留在这里：用户说买了，就是买了',
      }
    },

    async addToCart(input: ToolInput) {
      const product = shelves.findProduct(input.productId)
      if (!product) throw new Error('没找到这个商品，先用 shop_browse_products 查一下 id 对不对')
      const qty = countOf(input.qty, 1, 20)
      await cart.add(product, qty, input.comment)
      return { ...OK, product: product.name, qty, message: `已经把「${product.name}」加进你自己的购物车了` }
    },

    async list(draft: ToolInput) {
      const wrongCategory = `品类不对，必须是这些之一：${shopCategoryIds(withMinor).join('/')}`
      const { id, name, price, cat } = await shelves.list(draft, roleId, character.name, wrongCategory)
      return { ...OK, product: { id, name, price, cat }, message: `已经把「${name}」上架到商城了，大家都能看到` }
    },

    async unlist({ productId }: ToolInput) {
      const notFound = '没找到这件商品，或者不是你自己上架的（只能下架自己上架过的）'
      const { name } = await shelves.unlist(productId, roleId, notFound)
      return { ...OK, message: `已经把「${name}」下架了` }
    },

    viewUserCart() {
      const rows = createCart(rt, userKeeper(rt), withMinor).rows()
      return { ...cartAnswer(rows), message: rows.length ? '这是用户现在的模拟商城购物车' : '用户的购物车现在还是空的' }
    },
  }
}

export type ShopVisit = ReturnType<typeof createShopVisit>
