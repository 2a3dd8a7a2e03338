import { clamp, numberOf, shortText, textOf } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { ListedProduct, ProductDraft, ShopProduct } from '../types'
import { backgroundOf, SHOP_CATALOGUE } from './catalogue'
import { productCategories } from './category-rules'
import { isIntimate, SHOP_CHANGED } from './product-rules'

const MOST_LISTED = 300

/** The products, as somebody sees them. With a minor, what is intimate does not exist. */
export const createShelves = (rt: Runtime, withMinor: boolean) => {
  /** A role that is a minor by now sells nothing intimate either, to anybody. */
  const isBarred = (product: ShopProduct): boolean => {
    const { listedBy = 'user' } = product
    if (withMinor) return isIntimate(product)
    return listedBy !== 'user' && isIntimate(product) && rt.roles.isWithMinor(listedBy)
  }

  const everyProduct = (): ShopProduct[] => [
    ...(rt.phone.platform === 'ios' ? SHOP_CATALOGUE.map((product) => ({ ...product, img: '' })) : SHOP_CATALOGUE),
    ...rt.records.db().shopProducts,
  ]

  const withPicture = (product: ShopProduct): ShopProduct => ({
    ...product,
    img: textOf(rt.records.db().shopImageOverrides[product.id]) || product.img || '',
  })

  const shopCatalogue = (): ShopProduct[] =>
    everyProduct()
      .filter((product) => !isBarred(product))
      .map(withPicture)

  const findAny = (id: unknown) => everyProduct().find((product) => String(product.id) === textOf(id))

  const findProduct = (id: unknown): ShopProduct | undefined => {
    const product = findAny(id)
    return product && !isBarred(product) ? withPicture(product) : undefined
  }

  const putPicture = ({ id }: ShopProduct, picture: string) => {
    const { shopImageOverrides } = rt.records.db()
    if (picture) shopImageOverrides[id] = picture
    else delete shopImageOverrides[id]
  }

  const putListed = (products: ListedProduct[]) => {
    rt.records.db().shopProducts = products
  }
  const save = (): Promise<void> => {
    rt.phone.events.emit(SHOP_CHANGED)
    return rt.records.persistDb()
  }

  return {
    shopCatalogue,
    findProduct,

    /** For changes that need no product: they must be no way round what is barred. */
    allowedId(id: unknown): string {
      if (findAny(id) && !findProduct(id)) throw new Error('商品不存在')
      return textOf(id)
    },

    async list(draft: ProductDraft, listedBy: string, listedByName: string, wrongCategory: string) {
      const category = productCategories(withMinor).find(({ id }) => id === textOf(draft.cat).trim())
      if (!category) throw new Error(wrongCategory)
      // Roles also write ¥35 or 1,299元.
      const price = /\d+(\.\d+)?/.exec(textOf(draft.price).replace(/,/g, ''))?.[0]
      const product: ListedProduct = {
        id: `${listedBy === 'user' ? 'u' : 'c'}${rt.newId()}`,
        cat: category.id,
        name: shortText(draft.name, 60),
        desc: shortText(draft.desc, 100),
        price: clamp(Math.round(numberOf(price)), 1, 9999),
        emoji: shortText(draft.emoji, 4) || category.icon,
        sold: 0,
        tag: 'new',
        byr: false,
        bg: backgroundOf(category.id),
        img: '',
        listedBy,
        listedByName,
        listedAt: rt.phone.clock.now(),
      }
      if (!product.name) throw new Error('商品名称不能为空')
      if (isBarred(product)) throw new Error('这件商品不能在这里上架')
      putListed([...rt.records.db().shopProducts, product].slice(-MOST_LISTED))
      await save()
      return { ...product }
    },

    /** Carts and footprints keep its id, and show nothing for it. */
    async unlist(id: unknown, listedBy: string, notFound: string): Promise<ListedProduct> {
      const { shopProducts } = rt.records.db()
      const product = shopProducts.find((one) => one.id === textOf(id) && one.listedBy === listedBy)
      if (!product || isBarred(product)) throw new Error(notFound)
      putListed(shopProducts.filter((one) => one !== product))
      putPicture(product, '')
      await save()
      return product
    },

    async setPicture(id: unknown, picture: string): Promise<void> {
      const product = findProduct(id)
      if (!product) throw new Error('商品不存在')
      putPicture(product, picture)
      await save()
    },
  }
}
