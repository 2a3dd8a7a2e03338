import type { Runtime } from '#src/runtime/runtime'
import type { Shop } from './shop'

/** The shop and its catalogue are loaded at the first use, so every member answers a promise. */
export const createShopMembers = (rt: Runtime) => {
  const late =
    <Name extends keyof Shop>(name: Name) =>
    async (...args: Parameters<Shop[Name]>): Promise<Awaited<ReturnType<Shop[Name]>>> => {
      const { createShop } = await import('./shop')
      return Reflect.apply(createShop(rt)[name], undefined, args)
    }
  return {
    getShopProducts: late('getShopProducts'),
    getShopCart: late('getShopCart'),
    getShopHistory: late('getShopHistory'),
    shopAddToCart: late('shopAddToCart'),
    shopChangeQty: late('shopChangeQty'),
    shopRemoveFromCart: late('shopRemoveFromCart'),
    shopSetComment: late('shopSetComment'),
    shopCheckout: late('shopCheckout'),
    shopClearHistory: late('shopClearHistory'),
    shopSetProductImage: late('shopSetProductImage'),
    listUserShopProduct: late('listUserShopProduct'),
    unlistUserShopProduct: late('unlistUserShopProduct'),
    getUserShopCart: late('getUserShopCart'),
    userShopAddToCart: late('userShopAddToCart'),
    userShopChangeQty: late('userShopChangeQty'),
  }
}
