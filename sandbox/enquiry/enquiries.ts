import type { Context, Hono } from 'hono'
import type { EnquiryLine, SentEnquiry } from '../../src/trade/quotation/record'
import { enquiries, type KeptEnquiry, type KeptQuotation } from '../world/enquiries'
import { sendEnquiry } from '../world/enquiry_answers'
import { seedEnquiries } from '../world/first_enquiries'
import { contactOf } from '../world/outside_buyers'
import { ok, type Person, refuseWith, requestFieldsOf, withSignedIn, type World } from '../world/world'

/** Sends one page of a list. The number of the page and its size are in the query of the request. */
export function pageOf<T>(c: Context, list: T[]): Response {
  const size = Number(c.req.query('size') ?? 10)
  const from = (Number(c.req.query('page') ?? 1) - 1) * size
  const totalPage = Math.ceil(list.length / size)
  return ok(c, { list: list.slice(from, from + size), totalCount: list.length, totalPage })
}

/**
 * Returns the search text of a request, in lower case. The app encodes this text with `escape` (`%u7535`), which the
 * usual decoding of query values can't read.
 */
export const searchTextOf = (c: Context): string =>
  unescape(/[?&]code=([^&]*)/.exec(c.req.url)?.[1] ?? '')
    .trim()
    .toLowerCase()

const matches = (code: string, part: { code: string }) => part.code.toLowerCase().includes(code)

/**
 * Adds the routes for the buyer's side of enquiries: sending an enquiry, reading and ignoring quotations, and asking a
 * store for a new quotation.
 */
export function buyerEnquiryRoutes(app: Hono, world: World): void {
  seedEnquiries(world)
  const kept = () => world.data(enquiries)
  const answersTo = (enquiry: KeptEnquiry) =>
    kept().quotations.filter(({ id_enquiry, ignored }) => id_enquiry === enquiry.id && !ignored)
  const valid = ({ ltm_expired }: { ltm_expired: number }) => ltm_expired > world.now()

  app.post('/enquiry/do', async (c) => {
    const sent = await requestFieldsOf(c)
    return withSignedIn(c, world, ({ user, company }) => {
      const ids = ((sent.ids ?? []) as (number | string)[]).map(Number)
      const details = (sent.details ?? []) as Omit<EnquiryLine, 'id'>[]
      if (!ids.length) return refuseWith(c, '请选择要询价的店铺')
      if (ids.includes(company?.company_id ?? 0)) return refuseWith(c, '不可以对自己进行询价')
      if (ids.some((id) => !world.companies.has(id))) return refuseWith(c, '询价的店铺不存在')
      if (!details.length || details.length > 4) return refuseWith(c, '询价型号为1至4个')
      if (details.some(({ code, count }) => !code || !Number.isInteger(count) || Number(count) < 1))
        return refuseWith(c, '请填写型号和采购数量')
      if (!sent.desc_goods || !sent.id_division || !Number(sent.hour_expired))
        return refuseWith(c, '请填写完整的询价信息')
      const { id } = sendEnquiry(
        world,
        {
          uid: user.id,
          details,
          desc_goods: String(sent.desc_goods),
          id_division: String(sent.id_division),
          has_tax: sent.has_tax as number,
          is_showip: sent.is_showip as number,
          hour_expired: Number(sent.hour_expired),
        },
        ids,
      )
      return ok(c, { id })
    })
  })

  app.get('/enquiry/list', (c) =>
    withSignedIn(c, world, ({ user }) => {
      const mine = kept()
        .enquiries.filter(
          (enquiry) => enquiry.uid === user.id && enquiry.details.some((line) => matches(searchTextOf(c), line)),
        )
        // An expired enquiry stays in the list as long as one of its quotations is valid.
        .filter((enquiry) => valid(enquiry) || answersTo(enquiry).some(valid))
        .map((enquiry): SentEnquiry => {
          const answers = answersTo(enquiry)
          return { ...enquiry, count_quotation: answers.length, has_new_quo: answers.some(({ seen }) => !seen) }
        })
      return pageOf(c, mine)
    }),
  )
  app.get('/enquiry/list/expired', (c) =>
    withSignedIn(c, world, (person) => {
      const over = kept().quotations.filter((one) => isFor(person, one) && !one.ignored && !valid(one))
      return pageOf(
        c,
        over.filter((one) => matches(searchTextOf(c), one)).sort((a, b) => b.ltm_expired - a.ltm_expired),
      )
    }),
  )

  const enquiryOf = (id: unknown) => kept().enquiries.find((enquiry) => enquiry.id === Number(id))
  const isFor = ({ user }: Person, quotation: KeptQuotation) => enquiryOf(quotation.id_enquiry)?.uid === user.id
  /** Calls `run` with the quotation in the path, if the signed-in user has received it. */
  const withQuotation = (c: Context, run: (quotation: KeptQuotation) => void) =>
    withSignedIn(c, world, (person) => {
      const quotation = kept().quotations.find((one) => one.id === Number(c.req.param('id')))
      if (!quotation || !isFor(person, quotation)) return refuseWith(c, '报价单不存在')
      run(quotation)
      return ok(c)
    })

  app.get('/get/quotation/count/new', (c) => {
    const person = world.personOf(c)
    const fresh = kept().quotations.filter((one) => person && isFor(person, one) && !one.seen && !one.ignored)
    return ok(c, fresh.length)
  })
  app.post('/enquiry/read/quotations/:id', (c) =>
    withSignedIn(c, world, ({ user }) => {
      const enquiry = enquiryOf(c.req.param('id'))
      if (enquiry?.uid !== user.id) return refuseWith(c, '询价单不存在')
      for (const quotation of answersTo(enquiry)) quotation.seen = true
      return ok(c)
    }),
  )
  app.post('/enquiry/ignore/:id', (c) => withQuotation(c, (quotation) => (quotation.ignored = true)))
  app.post('/enquiry/reEnquiry/:id', (c) =>
    withQuotation(c, ({ id_enquiry, id_company }) => {
      const { details, ...written } = enquiryOf(id_enquiry)!
      sendEnquiry(world, { ...written, details }, [id_company])
    }),
  )

  // ---- A single enquiry, for its buyer and for the stores that received it ----

  const lastFirst = <T extends KeptEnquiry>(enquiry: T): T => ({ ...enquiry, details: enquiry.details.toReversed() })
  const sendPartOf = (c: Context, find: () => KeptEnquiry | undefined, run: (enquiry: KeptEnquiry) => unknown) =>
    withSignedIn(c, world, ({ user, company }) => {
      const enquiry = find()
      const asked = enquiry?.asked.some(({ id_company }) => id_company === company?.company_id)
      // Enquiries of the sample orders and carts have the `uid` 0, which means no buyer. Every user may read them.
      return enquiry && (asked || !enquiry.uid || enquiry.uid === user.id)
        ? ok(c, run(enquiry))
        : refuseWith(c, '询价单不存在')
    })
  const byId = (c: Context) => () => enquiryOf(c.req.param('id'))

  app.get('/enquiry/get/details/:id', (c) => sendPartOf(c, byId(c), (enquiry) => lastFirst(enquiry).details))
  app.get('/enquiry/get/specifications/:id', (c) => sendPartOf(c, byId(c), ({ specifications }) => specifications))
  app.get('/enquiry/get/quotations/:id', (c) =>
    sendPartOf(c, byId(c), (enquiry) => {
      const answers = answersTo(enquiry)
      return answers.length ? answers : null
    }),
  )
  app.get('/enquiry/get/by/detailId/:id', (c) => {
    const line = Number(c.req.param('id'))
    return sendPartOf(c, () => kept().enquiries.find(({ details }) => details.some(({ id }) => id === line)), lastFirst)
  })
  app.get('/enquiry/get/:id', (c) => sendPartOf(c, byId(c), lastFirst))

  /**
   * Sends a buyer's name and phone number to a store. The store must have sent him a quotation, or got an enquiry in
   * which he shows his contact data (`is_showip`).
   */
  app.get('/anon/user/getphone/:uid', (c) => {
    const uid = Number(c.req.param('uid'))
    const id_company = world.personOf(c)?.company?.company_id
    const known = kept().enquiries.some(
      (enquiry) =>
        enquiry.uid === uid &&
        ((Number(enquiry.is_showip) && enquiry.asked.some((one) => one.id_company === id_company)) ||
          kept().quotations.some((one) => one.id_enquiry === enquiry.id && one.id_company === id_company)),
    )
    // Enquiries of the sample orders and carts have the `uid` 0. For these, the test user "buyer" is the contact.
    const contact = uid ? contactOf(world, uid) : world.person('buyer').user
    return known && contact ? ok(c, { uname: contact.uname, uphone: contact.uphone }) : refuseWith(c, '报价后可查看')
  })
}
