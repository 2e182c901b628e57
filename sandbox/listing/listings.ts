import type { Context, Hono } from 'hono'
import type { DeliveryTime, Listing, PriceTier } from '../../src/trade/listing/listing'
import { isPicture, keepFile } from '../order/pictures'
import { asOwner } from '../shop/stores'
import { addDraftListing } from '../world/enquiries'
import { type Goods, market } from '../world/market'
import { notify } from '../world/notices'
import { enquireAbout } from '../world/outside_buyers'
import { ok, refuseWith, requestFieldsOf, type World } from '../world/world'
import { seedListings } from './seeds'

const REVIEW_TIME = 6_000
/** Time after which a simulated buyer sends an enquiry about a listing that was put on sale, in ms. */
const ENQUIRY_DELAY = 20_000
/** If one of these fields changes, a listing that is in review or approved becomes a draft again. */
const REVIEWED_FIELDS = [
  'code_goods',
  'brand_goods',
  'package_goods',
  'batch_no',
  'min_buy',
  'desc_goods',
  'name_attachment',
] as const

export const pageOf = <T>(all: T[], { page_no, page_size }: Record<string, unknown>) => {
  const [page, size] = [Number(page_no) || 1, Number(page_size) || 10]
  const list = all.slice((page - 1) * size, page * size)
  return { list, totalCount: all.length, totalPage: Math.ceil(all.length / size) }
}

/** Routes for a company's own listings: create, edit, submit for review, put on sale, withdraw and delete. */
export function listingRoutes(app: Hono, world: World): void {
  seedListings(world)
  const { goods, parts } = world.data(market)

  /** Calls `run` with the company's listing whose id is in the path, if the listing is in one of `states`. */
  const withOwnListing = (c: Context, run: (listing: Goods) => Response, states?: Listing['state_goods'][]) =>
    asOwner(c, world, (id_company) => {
      const listing = goods.find((one) => one.id === Number(c.req.param('id')) && one.id_company === id_company)
      if (!listing) return refuseWith(c, '商品不存在')
      if (states && !states.includes(listing.state_goods)) return refuseWith(c, '商品状态已变更，请刷新后重试')
      return run(listing)
    })
  const setState = (c: Context, listing: Goods, state_goods: Listing['state_goods']) => {
    listing.state_goods = state_goods
    return ok(c, { ...listing })
  }

  app.post('/ic/page/query', async (c) => {
    const query = await requestFieldsOf(c)
    const state = Number(query.state_goods)
    return asOwner(c, world, (id_company) => {
      const found = goods.filter((one) => one.id_company === id_company && (!state || one.state_goods === state))
      const newest = found.sort((a, b) => b.ltm_create - a.ltm_create)
      return ok(c, pageOf(newest, query))
    })
  })

  // ---- Create and edit a listing ----

  app.post('/ic/create', async (c) => {
    const { code_goods, brand_goods } = await requestFieldsOf(c)
    return asOwner(c, world, (id_company) => {
      const [code, brand] = [String(code_goods ?? ''), String(brand_goods ?? '')]
      if (!code.trim() || !brand.trim() || code.length > 40 || brand.length > 35)
        return refuseWith(c, '请填写型号和品牌')
      const { id } = addDraftListing(world, id_company, { code, brand, goods_package: '', batch_no: '', stock: 0 })
      return ok(c, { id })
    })
  })

  app.post('/ic/update', async (c) => {
    const sent = (await requestFieldsOf(c)) as Partial<Listing> & { temp_attachment?: string }
    return asOwner(c, world, (id_company) => {
      const listing = goods.find((one) => one.id === sent.id && one.id_company === id_company)
      if (!listing) return refuseWith(c, '商品不存在')
      const stock = Number(sent.stock) || 0
      if (stock < listing.stock_withhold) return refuseWith(c, `已有订单占用${listing.stock_withhold}个库存`)
      // The app sends the whole listing. Only these fields and the stock are saved, because prices, picture and state
      // have their own requests.
      const written = {
        ...Object.fromEntries(REVIEWED_FIELDS.map((name) => [name, sent[name] ?? ''])),
        min_buy: Number(sent.min_buy) || 0,
      }
      const changed = REVIEWED_FIELDS.some(
        (name) => String(listing[name] ?? '') !== String(written[name as keyof typeof written]),
      )
      Object.assign(listing, written, { stock })
      if (!sent.temp_attachment) listing.url_file = listing.name_attachment
      if (changed && [2, 3].includes(listing.state_goods)) listing.state_goods = 1
      return ok(c, { state_goods: listing.state_goods })
    })
  })
  app.post('/ic/update/delivery/:id', async (c) => {
    const sent = await c.req.json<DeliveryTime[]>()
    return withOwnListing(c, (listing) => {
      if (sent.some(({ day_delivery }) => !(day_delivery >= 0 && day_delivery <= 365))) return refuseWith(c, '交期有误')
      listing.deliveries = sent
      return ok(c)
    })
  })
  app.post('/ic/update/prices/:id', async (c) => {
    const sent = await c.req.json<PriceTier[]>()
    return withOwnListing(c, (listing) => {
      const rising = sent.every(({ quantity }, n) => quantity > (sent[n - 1]?.quantity ?? 0))
      if (sent.length > 3 || !rising) return refuseWith(c, '梯度价格有误')
      listing.prices = sent
      return ok(c)
    })
  })

  app.post('/ic/pic/:id', async (c) => {
    const { goods_img } = await c.req.parseBody()
    // The real servers send this response as JSON text with the content type text/plain, so the sandbox does too.
    const body = await withOwnListing(c, (listing) => {
      if (!isPicture(goods_img)) return refuseWith(c, '请上传图片')
      listing.url_pic = new URL(keepFile(world, goods_img), c.req.url).href
      return ok(c)
    }).text()
    return c.text(body)
  })
  app.post('/ic/delpic/:id', (c) =>
    withOwnListing(c, (listing) => {
      listing.url_pic = ''
      return ok(c, { url_pic: '' })
    }),
  )
  app.post('/ic/delattachment/:id', (c) =>
    withOwnListing(c, (listing) => {
      listing.name_attachment = listing.url_file = ''
      return ok(c)
    }),
  )

  // ---- Change the state of a listing ----

  app.post('/ic/submit/audit/:id', (c) =>
    withOwnListing(
      c,
      (listing) => {
        if (listing.state_goods === 2) return setState(c, listing, 2) // already in review
        const submitted = (listing.ltm_submit = world.now())
        world.after(REVIEW_TIME, () => {
          if (listing.state_goods === 2 && listing.ltm_submit === submitted) review(listing)
        })
        return setState(c, listing, 2)
      },
      [1, 2, 3, 4, 5, -1],
    ),
  )
  /**
   * Ends the review of a listing. The listing is approved, unless its description contains "退回" (refuse), with which
   * testers can cause a refusal. The listing gets the category of the most similar part number. If an approved part
   * number is new, the review adds it to the catalogue, which the assistant uses too.
   */
  function review(listing: Goods): void {
    const code = listing.code_goods.toUpperCase()
    const partStartingWith = (length: number) =>
      parts.find((part) => part.code.toUpperCase().startsWith(code.slice(0, length)))
    const part = partStartingWith(code.length) ?? partStartingWith(5) ?? partStartingWith(2) ?? parts[0]!
    listing.category_goods = part.path.map((category) => category.val_catelog).join(':')
    const passed = !listing.desc_goods.includes('退回')
    listing.state_goods = passed ? 3 : -1
    if (passed && !partStartingWith(code.length)) {
      const { code_goods, brand_goods: brand, package_goods: pack, prices } = listing
      parts.push({ ...part, no: parts.length, code: code_goods, brand, pack, price: prices[0]?.price_cn ?? part.price })
    }
    const [content_msg, next] = passed
      ? ['商品审核通过', '可以在商品管理中上架']
      : ['商品审核未通过', '请修改后重新提交']
    notify(world, listing.id_company, { type_msg: 83, id_ref: listing.id, content_msg, text: `<b>${code}</b> ${next}` })
  }

  app.post('/ic/remoke/audit/:id', (c) => withOwnListing(c, (listing) => setState(c, listing, 1), [2]))
  app.post('/ic/puton/:id', (c) =>
    withOwnListing(
      c,
      (listing) => {
        listing.ltm_puton = world.now()
        world.after(ENQUIRY_DELAY, () => listing.state_goods === 4 && enquireAbout(world, listing))
        return setState(c, listing, 4)
      },
      [3, 5],
    ),
  )
  app.post('/ic/withdraw/:id', (c) => withOwnListing(c, (listing) => setState(c, listing, 5), [4]))
  app.post('/ic/delete/draft/:id', (c) =>
    withOwnListing(
      c,
      (listing) => {
        goods.splice(goods.indexOf(listing), 1)
        return ok(c)
      },
      [1, 5],
    ),
  )
}
