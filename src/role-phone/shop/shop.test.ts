import { expect, test } from 'vitest'
import { createWithRoles } from '#dev/phone/apps/test-roles'
import { startWithTools } from '#dev/phone/apps/test-tools'
import { createRolePlay } from '#dev/services/model/play/role-play'
import type { PlatformName } from '#src/platform/types'
import { BALANCE_CHANGED } from '../wallet/wallet-rules'
import { SHOP_CATALOGUE } from './catalogue'
import { ADULT_CATEGORIES, shopCategoryIds } from './category-rules'
import { compactCount, isIntimate } from './product-rules'
import { createShop } from './shop'

const openShop = async (platform: PlatformName = 'android') => {
  const app = await startWithTools({ platform })
  const { rt, phone } = app
  Object.assign(rt.records.settings(), { aiPhoneEnabled: true, userWalletBalance: 500 })
  rt.records.settings().tools.view_user_shop_cart = 'allow'
  const me = rt.roles.activeRoleId()
  rt.roles.patchCharacter(me, { walletBalance: 70 })
  const shop = createShop(rt)
  const list = async (draft: object, context = {}): Promise<string> =>
    (await app.use('shop_list_product', { cat: 'home', name: '热茶', ...draft }, context)).product.id
  const held = () => shop.getShopCart(me).map(({ id, qty, comment }) => `${id}×${qty}${comment}`)
  return { ...app, shop, me, list, held, after: phone.finish }
}

const firstOf = (category: string) => SHOP_CATALOGUE.find(({ cat }) => cat === category)!

test('stored carts rely on the places of the built-in products', () => {
  const counts = shopCategoryIds().map((id) => SHOP_CATALOGUE.filter(({ cat }) => cat === id).length)
  expect(counts).toEqual([10, 8, 8, 8, 6, 6, 6, 6, 6, 6, 6, 7, 6, 8, 7, 7, 7])
  expect([...new Set(SHOP_CATALOGUE.map(({ cat }) => cat))]).toEqual(shopCategoryIds())
  expect(SHOP_CATALOGUE.filter(({ img }) => img)).toHaveLength(7)
  expect(SHOP_CATALOGUE.filter((one) => isIntimate(one) && !ADULT_CATEGORIES.includes(one.cat!))).toEqual([])
  expect([876, 2431, 9999, 15_432].map(compactCount)).toEqual(['876', '2.4k', '10.0k', '1.5万'])
})

test('the iPhone shows only pictures that the user chose', async () => {
  const { shop, after } = await openShop('ios')
  await after(shop.shopSetProductImage(5, 'data:image/jpeg;base64,AA'))
  expect(shop.getShopProducts().flatMap(({ id, img }) => (img ? [id] : []))).toEqual([5])
  await after(shop.shopSetProductImage('5', ''))
  expect(shop.getShopProducts().some(({ img }) => img)).toBe(false)
})

test('a listing is made sound, and only its lister takes it down', async () => {
  const { rt, shop, use, list, after, anotherRole } = await openShop()
  for (const [draft, made] of [
    [
      { price: 0, emoji: ' ' },
      { price: 1, emoji: '🛏️' },
    ],
    [
      { price: 12_000, emoji: 'abc😀' },
      { price: 9999, emoji: 'abc' },
    ],
    [
      { price: '12.6', name: `${'长'.repeat(59)}😀` },
      { price: 13, name: '长'.repeat(59) },
    ],
    [{ price: '¥1,299元' }, { price: 1299 }],
  ] as const) {
    await list(draft)
    expect(rt.records.db().shopProducts.at(-1)).toMatchObject(made)
  }
  await expect(list({ cat: 'all' })).rejects.toThrow('品类不对，必须是这些之一：clothing/shoes/')
  await expect(list({ name: ' ' })).rejects.toThrow('商品名称不能为空')

  const other = await anotherRole()
  const theirs = await list({ name: 'Mini 灯' }, other)
  const { product } = await after(shop.listUserShopProduct({ cat: 'home', name: '卡片' }))
  for (const productId of [theirs, product.id, '1']) {
    await expect(use('shop_unlist_product', { productId })).rejects.toThrow('只能下架自己上架过的')
  }
  await expect(shop.unlistUserShopProduct(theirs)).rejects.toThrow('不是你自己上架的')
  expect((await use('shop_browse_products', { query: ' MINI ' })).products).toMatchObject([{ id: theirs }])
  expect((await use('shop_browse_products', { limit: 50 })).products).toHaveLength(30)

  // A photo goes with its product: nobody could take it off afterwards.
  const mine = await list({})
  for (const id of [theirs, mine, '1']) await after(shop.shopSetProductImage(id, 'data:image/jpeg;base64,AA=='))
  await use('shop_unlist_product', { productId: mine })
  await after(rt.roles.deleteProfile(other.roleId))
  expect(Object.keys(rt.records.db().shopImageOverrides)).toEqual(['1'])
  expect((await use('shop_browse_products', { query: 'mini' })).message).toBe('没找到匹配的商品')

  rt.records.db().shopProducts = Array.from({ length: 300 }, (_, at) => ({ ...product, id: `u${at}` }))
  await list({})
  expect(
    shop
      .getShopProducts()
      .slice(117, 119)
      .map(({ id }) => id),
  ).toEqual([118, 'u1'])
})

test('the user and the role fill one cart, and checking it out moves no money', async () => {
  const { rt, shop, me, use, list, held, after } = await openShop()
  const wallets = rt.wallet.getWallets()
  const tea = await list({ price: 3 })
  await use('shop_add_to_cart', { productId: tea, qty: 25 })
  await use('shop_add_to_cart', { productId: '10', comment: ' 给你 ' })
  await after(shop.shopAddToCart(me, 2, 25))
  await after(shop.shopChangeQty(me, 10, -1))
  expect(held()).toEqual(['2×25', `${tea}×20`])
  await after(shop.shopAddToCart(me, '10'))
  expect(held()).toEqual(['2×25', '10×1给你', `${tea}×20`])
  expect(shop.getShopHistory(me).map(({ id }) => id)).toEqual([10, 2, tea])

  await use('shop_unlist_product', { productId: tea })
  const { total } = await use('shop_view_cart')
  expect(total).toBe(25 * 168 + 129)
  expect(await after(Promise.all([shop.shopCheckout(me), shop.shopCheckout(me)]))).toEqual([
    { ok: true, count: 46, total },
    { ok: true, count: 0, total: 0 },
  ])
  await after(Promise.all([shop.userShopAddToCart(1), shop.userShopAddToCart(1)]))
  expect((await use('view_user_shop_cart')).items).toMatchObject([{ id: '1', qty: 2, subtotal: 378 }])
  expect(rt.wallet.getWallets()).toEqual(wallets)
  expect(() => shop.shopAddToCart('gone', 1)).toThrow('角色不存在')
})

test('a refund is told to the wallets that are open', async () => {
  const { rt, phone, me, after } = await openShop()
  const output = await after(rt.wallet.createRoleTransfer(me, { amount: 20 }))
  const seen: unknown[] = []
  phone.events.on(BALANCE_CHANGED, () => seen.push(rt.wallet.getWallets().characters[0]?.balance))
  await after(rt.wallet.returnUnsentTransfers([{ name: 'transfer_to_user', output } as never]))
  expect(seen).toEqual([70])
})

test.each(['role', 'user', 'company'])('with a minor (%s) nothing intimate is in the shop', async (who) => {
  const { rt, shop, me, use, list, held, after, anotherRole } = await openShop()
  const other = await anotherRole()
  const intimate = [
    ...ADULT_CATEGORIES.map((cat) => String(firstOf(cat).id)),
    await list({ cat: 'toys', name: '我的秘密' }),
    await list({ cat: 'daily', name: '礼盒', desc: '情 趣小物' }, other),
  ]
  for (const productId of intimate) {
    await use('shop_add_to_cart', { productId })
    await after(shop.userShopAddToCart(productId))
  }
  await use('shop_add_to_cart', { productId: '1', comment: '穿着很性感' })
  rt.records.settings().tools.add_phone_wishlist_item = 'allow'
  for (const content of ['想要情趣内衣', '想要一条围巾']) await use('add_phone_wishlist_item', { content })

  const context = { roleId: me, conversationId: '', participantIds: who === 'company' ? [other.roleId] : [] }
  if (who === 'user') rt.records.settings().userProfile.background = '我今年15岁'
  else rt.roles.patchCharacter(who === 'role' ? me : other.roleId, { prompt: '15岁的初中生' })

  const told = [
    rt.toolList.listLocalTools(context).filter(({ name }) => name.includes('shop')),
    await use('shop_view_cart', {}, context),
    await use('view_user_shop_cart', {}, context),
    await use('shop_browse_products', { cat: 'lingerie' }, context),
    await use('shop_browse_products', { query: '趣' }, context),
    await list({ cat: 'toys' }, context).catch(String),
  ]
  expect(JSON.stringify(told)).not.toMatch(/lingerie|toys|choker|props|秘密|趣|性感|晨袍|按摩/)
  await expect(list({ name: 'ＳＥＸＹ 套装' }, context)).rejects.toThrow('不能在这里上架')
  await expect(use('shop_add_to_cart', { productId: '1', comment: '调情用' }, context)).rejects.toThrow('备注')
  await expect(use('shop_unlist_product', { productId: intimate[4] }, context)).rejects.toThrow('没找到')
  for (const productId of intimate) {
    await expect(use('shop_add_to_cart', { productId }, context)).rejects.toThrow('没找到这个商品')
  }
  if (who === 'company') return

  await expect(use('add_phone_wishlist_item', { content: '买了安全套' })).rejects.toThrow('不能记在这里')
  expect(rt.phoneRecords.getPhoneWishlist(me)).toMatchObject([{ content: '想要一条围巾' }])
  expect(shop.getShopProducts(me)).toHaveLength(92)
  expect(shop.getShopProducts(other.roleId).map(({ id }) => id)).not.toContain(intimate[4])
  expect([held(), shop.getShopHistory(me).length, shop.getUserShopCart()]).toEqual([['1×1'], 1, []])
  for (const id of intimate) {
    expect(() => shop.shopAddToCart(me, id)).toThrow('商品不存在')
    expect(() => shop.shopChangeQty(me, id, 1)).toThrow('商品不存在')
    expect(() => shop.shopSetComment(me, id, '好')).toThrow('商品不存在')
  }
  await expect(shop.listUserShopProduct({ cat: 'lingerie', name: '裙' }, me)).rejects.toThrow('品类不对')
  expect(await after(shop.shopCheckout(me))).toEqual({ ok: true, count: 1, total: 189 })
})

test('the practice model fills its cart and lists a product when asked', async () => {
  const { rt, phone, model } = createWithRoles({ platform: 'web', settings: { aiPhoneEnabled: true } })
  model.usual = createRolePlay()
  await phone.finish(rt.startUp.ready())
  const say = async (message: string) => (await phone.finish(rt.turns.chatStream({ message }))).reply
  expect(await say('去商城逛逛')).toContain('羊毛开衫')
  expect(await say('挑一支口红加进购物车')).toContain('放进购物车了')
  await say('上架一个「一罐晚风」吧')
  const shop = createShop(rt)
  expect(shop.getShopCart('lin')).toMatchObject([{ id: firstOf('lipstick').id, qty: 1 }])
  expect(shop.getShopProducts().at(-1)).toMatchObject({ name: '一罐晚风', listedBy: 'lin', listedByName: '林' })
})
