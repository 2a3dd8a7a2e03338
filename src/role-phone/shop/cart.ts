import { nonNegative, shortText, textOf } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { Character } from '#src/runtime/types'
import type { ShopCartRow, ShopFootprint, ShopLook, ShopProduct } from '../types'
import { cartSums, hasIntimateWords, SHOP_CHANGED } from './product-rules'
import { createShelves } from './shelves'

const MOST_FOOTPRINTS = 50

type Basket = Pick<Character, 'shopCart' | 'shopComments' | 'shopHistory'>
type Quantities = Basket['shopCart']

/** Where a cart is stored. What is read is never changed in place. */
interface Keeper {
  read(): Basket
  write(basket: Basket): void
}

const EMPTY: Basket = { shopCart: {}, shopComments: {}, shopHistory: [] }

/** A role that is gone has an empty cart. */
export const roleKeeper = (rt: Runtime, roleId: string): Keeper => ({
  read() {
    const { shopCart, shopComments, shopHistory } = rt.roles.findRole(roleId)?.character ?? EMPTY
    return { shopCart, shopComments, shopHistory }
  },
  write: (basket) => rt.roles.patchCharacter(roleId, basket),
})

export const userKeeper = (rt: Runtime): Keeper => ({
  read() {
    const { userShopCart, userShopHistory } = rt.records.settings()
    return { shopCart: userShopCart, shopComments: {}, shopHistory: userShopHistory }
  },
  write: ({ shopCart, shopHistory }) =>
    Object.assign(rt.records.settings(), { userShopCart: shopCart, userShopHistory: shopHistory }),
})

const without = <Value>(entries: Record<string, Value>, id: string): Record<string, Value> =>
  Object.fromEntries(Object.entries(entries).filter(([key]) => key !== id))

/** A plain object orders its keys as a cart is shown: numbers ascending, then the rest as they came. */
const changedBy = (cart: Quantities, id: string, change: number): Quantities => {
  const qty = nonNegative(cart[id]) + change
  return qty > 0 ? { ...cart, [id]: qty } : without(cart, id)
}

const withComment = (comments: Basket['shopComments'], id: string, comment = '') =>
  comment ? { ...comments, [id]: comment } : without(comments, id)

const lookOf = ({ id, name, price, emoji, bg = '', img = '' }: ShopProduct): ShopLook => ({
  id,
  name,
  price,
  emoji,
  bg,
  img,
})

/** One cart, the user's or a role's. Nothing here is ever paid for. */
export const createCart = (rt: Runtime, keeper: Keeper, withMinor: boolean) => {
  const productsById = () =>
    new Map(
      createShelves(rt, withMinor)
        .shopCatalogue()
        .map((product) => [String(product.id), product]),
    )

  const isBarred = (comment: string) => withMinor && hasIntimateWords(comment)

  const commentOf = (text: unknown): string => {
    const comment = shortText(text, 200)
    if (isBarred(comment)) throw new Error('这句备注不能写在这里')
    return comment
  }

  const change = async (patchOf: (basket: Basket) => Partial<Basket>): Promise<void> => {
    const basket = keeper.read()
    keeper.write({ ...basket, ...patchOf(basket) })
    rt.phone.events.emit(SHOP_CHANGED)
    await rt.records.persistSettings()
  }

  const rows = (): ShopCartRow[] => {
    const products = productsById()
    return Object.entries(keeper.read().shopCart).flatMap(([id, qty]) => {
      const product = products.get(id)
      return product && qty > 0 ? [{ ...lookOf(product), qty, subtotal: product.price * qty }] : []
    })
  }

  return {
    rows,

    rowsWithComments(): ShopCartRow[] {
      const { shopComments } = keeper.read()
      return rows().map((row) => {
        const comment = textOf(shopComments[row.id])
        return { ...row, comment: isBarred(comment) ? '' : comment }
      })
    },

    footprints(): ShopFootprint[] {
      const products = productsById()
      return keeper.read().shopHistory.flatMap(({ id, at }) => {
        const product = products.get(id)
        return product ? [{ ...lookOf(product), at }] : []
      })
    },

    /** Without a comment an older one stays. */
    add(product: ShopProduct, qty: number, text?: unknown) {
      const id = String(product.id)
      const comment = commentOf(text)
      return change(({ shopCart, shopComments, shopHistory }) => ({
        shopCart: changedBy(shopCart, id, qty),
        shopComments: comment ? withComment(shopComments, id, comment) : shopComments,
        shopHistory: [{ id, at: rt.phone.clock.now() }, ...shopHistory.filter((entry) => entry.id !== id)].slice(
          0,
          MOST_FOOTPRINTS,
        ),
      }))
    },

    changeQty: (id: string, by: number) => change(({ shopCart }) => ({ shopCart: changedBy(shopCart, id, by) })),

    remove: (id: string) =>
      change(({ shopCart, shopComments }) => ({
        shopCart: without(shopCart, id),
        shopComments: without(shopComments, id),
      })),

    setComment: (id: string, text: unknown) =>
      change(({ shopComments }) => ({ shopComments: withComment(shopComments, id, commentOf(text)) })),

    clearFootprints: () => change(() => ({ shopHistory: [] })),

    /** What has left the shop is counted and costs nothing; with a minor only what is shown counts. */
    async checkout() {
      const shown = cartSums(rows())
      const held = Object.values(keeper.read().shopCart).reduce((sum, qty) => sum + Math.max(0, qty), 0)
      await change(() => ({ shopCart: {}, shopComments: {} }))
      return { count: withMinor ? shown.count : held, total: shown.total }
    },
  }
}
