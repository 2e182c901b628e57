/*
 * Handles an enquiry from the seller's inbox to the sent quotation. Each store that was asked has
 * a mark on the enquiry, which records whether it has read or ignored it. To quote, a store first
 * connects an enquiry line to one of its listings. This creates a draft, whose id must come back
 * when the quotation is sent. Sending checks the whole batch, then creates the quotations, deletes
 * their drafts and tells the buyers. Enquiries, quotations and drafts share one store in `world`,
 * while listings come from the market data.
 */
import type { Context, Hono } from 'hono'
import type { EnquiryLine, QuotationTier, ReceivedEnquiry } from '../../src/trade/quotation/record'
import { addDraftListing, enquiries, type KeptEnquiry, type NewQuotation, quote, tellBuyer } from '../world/enquiries'
import { market } from '../world/market'
import { ensureBalance } from '../world/order_transitions'
import { acceptQuotation } from '../world/outside_buyers'
import { accountOf, LEAST_DEPOSIT } from '../world/purses'
import { ok, refuseWith, requestFieldsOf, withSignedIn, type World } from '../world/world'
import { pageOf, searchTextOf } from './enquiries'

/**
 * Accepts whole numbers from 1 without leading zeros: "25" passes, but "0", "025" and "2.5" don't.
 */
const WHOLE = /^[1-9]\d*$/

/**
 * Adds the routes for the seller's side of enquiries: his inbox, the listing for a quotation, and sending quotations.
 */
export function sellerQuotationRoutes(app: Hono, world: World): void {
  const kept = () => world.data(enquiries)
  /**
   * Calls `run` with the ids of the caller's company and of the caller. Refuses users who don't have the role 9 (store
   * owner).
   */
  const asSeller = (c: Context, run: (id_company: number, uid: number) => Response) =>
    withSignedIn(c, world, ({ user, company, roles }) =>
      company && roles.includes(9) ? run(company.company_id, user.id) : refuseWith(c, '您还未开通店铺'),
    )
  // Accepts a missing enquiry, so callers can pass the result of a search directly. The result is
  // the stored mark itself, so changing it changes the enquiry for this store. It is undefined if
  // the store wasn't asked.
  const markOf = (enquiry: KeptEnquiry | undefined, id_company: number) =>
    enquiry?.asked.find((one) => one.id_company === id_company)
  const enquiryOf = (id: unknown) => kept().enquiries.find((enquiry) => enquiry.id === Number(id))

  /**
   * Returns the enquiries that a store has neither answered nor ignored. If the store has recalled its quotation, the
   * enquiry counts as unanswered.
   */
  function inboxOf(id_company: number): ReceivedEnquiry[] {
    // Leaving out recalled quotations here is what brings their enquiries back into the inbox.
    const answered = kept().quotations.filter((one) => one.id_company === id_company && !one.flag_recall)
    return kept().enquiries.flatMap((enquiry) => {
      const mark = markOf(enquiry, id_company)
      // Without a mark the store wasn't asked, so the enquiry is left out.
      const open = mark && !mark.ignored && !answered.some(({ id_enquiry }) => id_enquiry === enquiry.id)
      return open ? [{ ...enquiry, flag_read: mark.read ? 1 : 0 }] : []
    })
  }
  app.get('/quotation/enquiry/list', (c) =>
    asSeller(c, (id_company) => {
      // An empty search text is contained in every code, so it filters out nothing.
      const matches = ({ code }: EnquiryLine) => code.toLowerCase().includes(searchTextOf(c))
      return pageOf(
        c,
        inboxOf(id_company).filter(({ details }) => details.some(matches)),
      )
    }),
  )
  app.get('/enquiry/count/new', (c) => {
    const person = world.personOf(c)
    // Visitors who aren't signed in and users without a store get the count 0 here, not a refusal.
    const inbox = person?.company && person.roles.includes(9) ? inboxOf(person.company.company_id) : []
    return ok(c, inbox.filter(({ flag_read }) => !flag_read).length)
  })
  app.post('/quotation/read/enquirys', async (c) => {
    const ids = await c.req.json<number[]>()
    return asSeller(c, (id_company) => {
      // For an unknown enquiry, or one that this store didn't receive, the flag goes to a
      // throwaway object. Such ids are skipped and the others are still marked.
      for (const id of ids) Object.assign(markOf(enquiryOf(id), id_company) ?? {}, { read: true })
      return ok(c)
    })
  })
  app.post('/quotation/delete/:id', (c) =>
    asSeller(c, (id_company) => {
      const mark = markOf(enquiryOf(c.req.param('id')), id_company)
      if (!mark) return refuseWith(c, '询价单不存在')
      // Hides the enquiry from this store's inbox only. The enquiry itself stays for the buyer and
      // the other stores.
      mark.ignored = true
      return ok(c)
    }),
  )

  app.get('/quotation/list', (c) =>
    asSeller(c, (id_company) => {
      const own = kept().quotations.filter((one) => one.id_company === id_company)
      return pageOf(
        c,
        own.filter(({ code }) => code.toLowerCase().includes(searchTextOf(c))),
      )
    }),
  )
  app.get('/quotation/recall/:id', (c) =>
    asSeller(c, (id_company) => {
      const quotation = kept().quotations.find((one) => one.id === Number(c.req.param('id')))
      // Covers two cases: an unknown id gives undefined, which differs from the company id just as
      // another store's id does.
      if (quotation?.id_company !== id_company) return refuseWith(c, '报价单不存在')
      // A quotation counts as expired from the exact moment of its deadline.
      if (quotation.ltm_expired <= world.now()) return refuseWith(c, '报价已过期')
      quotation.flag_recall = 1
      return ok(c)
    }),
  )
  app.get('/get/quotation/:id', (c) =>
    withSignedIn(c, world, () => {
      const quotation = kept().quotations.find((one) => one.id === Number(c.req.param('id')))
      return quotation ? ok(c, quotation) : refuseWith(c, '报价单不存在')
    }),
  )

  // ---- The listing that the seller offers for a line of an enquiry ----

  const goodsOf = (id_company: number) => world.data(market).goods.filter((one) => one.id_company === id_company)

  app.get('/quotation/query/goodsIC/by/code', (c) =>
    asSeller(c, (id_company) => {
      const code = (c.req.query('code') ?? '').toUpperCase()
      const found = goodsOf(id_company).filter((one) => one.code_goods.toUpperCase().includes(code))
      return ok(c, found.length ? found : undefined)
    }),
  )
  app.post('/quotation/add/stock', async (c) => {
    const sent = await requestFieldsOf(c)
    return asSeller(c, (id_company) => {
      const text = (name: string) => String(sent[name] ?? '')
      // The text is tested before `Number` converts it below, so an empty or fractional stock
      // never reaches the listing.
      if (!text('code_goods') || !WHOLE.test(text('stock'))) return refuseWith(c, '请填写型号和库存')
      return ok(
        c,
        addDraftListing(world, id_company, {
          code: text('code_goods'),
          brand: text('brand_goods'),
          goods_package: text('package_goods'),
          batch_no: text('batch_no'),
          stock: Number(sent.stock),
        }),
      )
    })
  })
  app.post('/ic/update/stock/:id', (c) =>
    asSeller(c, (id_company) => {
      const listing = goodsOf(id_company).find(({ id }) => id === Number(c.req.param('id')))
      const stock = c.req.query('stock') ?? ''
      if (!listing) return refuseWith(c, '商品不存在')
      // Allows 1 to 99999999. The test also rules out 0 and a missing value.
      if (!/^[1-9]\d{0,7}$/.test(stock)) return refuseWith(c, '请输入8位以内的正整数')
      // The stock may fall to the withheld amount but not below it: with 5 withheld, 5 is accepted
      // and 4 refused.
      if (Number(stock) < listing.stock_withhold) return refuseWith(c, `已有订单占用${listing.stock_withhold}个库存`)
      listing.stock = Number(stock)
      return ok(c)
    }),
  )
  app.post('/quotation/connect/:line/:goods', (c) =>
    asSeller(c, (id_company) => {
      // Text that isn't a number becomes `NaN`, which equals no id, so the checks below refuse it.
      const [line, goods] = [Number(c.req.param('line')), Number(c.req.param('goods'))]
      const enquiry = kept().enquiries.find(({ details }) => details.some(({ id }) => id === line))
      if (!markOf(enquiry, id_company)) return refuseWith(c, '询价单不存在')
      if (!goodsOf(id_company).some(({ id }) => id === goods)) return refuseWith(c, '库存不存在')
      const id = world.newId()
      // The draft remembers which listing was chosen for which line. `/quotation/do` finds it by
      // this id and compares both values.
      kept().drafts.set(id, { line, goods })
      // Tops up the store's deposit if necessary. Without this deposit, the store couldn't send the quotation.
      ensureBalance(world, id_company, 'deposit', LEAST_DEPOSIT)
      return ok(c, { id, id_goods: goods })
    }),
  )

  // ---- Sending quotations ----

  app.post('/quotation/do', async (c) => {
    const sent = await c.req.json<(NewQuotation & { id_enquiry_detail: number })[]>()
    return asSeller(c, (id_company, uid) => {
      if (!sent.length) return refuseWith(c, '请填写报价信息')
      if (accountOf(world, id_company).deposit < LEAST_DEPOSIT)
        return refuseWith(c, '店铺当前可用保证金不足，请充值保证金')
      const lines = sent.map((one) => {
        const draft = kept().drafts.get(one.id)
        const enquiry = kept().enquiries.find(({ details }) => details.some(({ id }) => id === draft?.line))
        const line = enquiry?.details.find(({ id }) => id === one.id_enquiry_detail)
        return { one, enquiry, line: draft?.line === line?.id && draft?.goods === one.id_goods ? line : undefined }
      })
      // This check must come first: a line can only be found through its enquiry, so the code
      // below can rely on both.
      if (lines.some(({ line }) => !line)) return refuseWith(c, '请先绑定库存')
      if (lines.some(({ enquiry }) => enquiry!.ltm_expired <= world.now())) return refuseWith(c, '询价已过期')
      // All checks finish before the first quotation is created, so a refused batch leaves nothing
      // half sent. Tiers of 1 to 99 and 100 to 499 pass, while 1 to 99 and 101 to 499 leave a gap.
      if (sent.some(({ list }) => !areValidTiers(list))) return refuseWith(c, '梯度价格有误')

      for (const { one, enquiry, line } of lines) {
        // Picks the fields by name, so that extra fields in the request don't reach `quote`.
        const { id, id_goods, code, brand, goods_package, batch_no, day_delivery, qty_unit } = one
        const { min_unit, min_buy, list, limit_freepost, desc_goods, hour_expired } = one
        const quotation = quote(
          world,
          enquiry!,
          line!,
          { id_company, uid },
          {
            id,
            id_goods,
            code,
            brand,
            goods_package,
            batch_no,
            day_delivery,
            qty_unit,
            min_unit,
            min_buy,
            list,
            limit_freepost,
            desc_goods,
            hour_expired: Number(hour_expired),
          },
        )
        // The draft is used up. Sending the same id again later fails the check for a connected
        // listing.
        kept().drafts.delete(id)
        if (!line!.flag_replace) acceptQuotation(world, enquiry!, quotation)
      }
      // Several lines can belong to one enquiry. The set holds each enquiry object once, so its
      // buyer is told once per batch, after all its quotations exist.
      for (const enquiry of new Set(lines.map((one) => one.enquiry!))) tellBuyer(world, enquiry)
      return ok(c)
    })
  })
}

/**
 * Returns whether the price tiers of a quotation are valid: one to three, no gaps between their quantities, and prices
 * above 0.
 */
const areValidTiers = (list: QuotationTier[] | undefined): boolean =>
  !!list?.length &&
  list.length <= 3 &&
  list.every(
    ({ min_qty, max_qty, price }, n) =>
      WHOLE.test(String(min_qty)) &&
      WHOLE.test(String(max_qty)) &&
      Number(min_qty) <= Number(max_qty) &&
      (!n || Number(min_qty) === Number(list[n - 1]!.max_qty) + 1) &&
      Number.isInteger(price) &&
      price > 0,
  )
