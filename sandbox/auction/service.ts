/*
 * Registers the sandbox's routes for ordering, changing and deleting services around a lot, and
 * for the contacts named in those orders. Order routes read a user's services through
 * `servicesOf`, which first cancels overdue viewings, so the state checks that follow see current
 * values. A new order passes `refusalReason` and then `addService`, which stores it and bills it.
 * Handlers change the stored services and contacts in place, so nothing has to be saved
 * afterwards.
 */
import type { Context, Hono } from 'hono'
import type { Contact } from '../../src/auction/service/contact'
import { ACCOMPANIED_VIEWING, PICK_UP, SERVICE_KINDS, VIEWING } from '../../src/auction/service/kinds'
import { settings } from '../../src/settings'
import { ok, type Person, refuseWith, requestFieldsOf, withSignedIn, type World } from '../world/world'
import { type KeptLot, lotOf, mainPictureOf, MINUTE } from './lots'
import { auctionOrders } from './order_data'
import {
  addService,
  billService,
  contactsOf,
  isPayable,
  type KeptService,
  priceOf,
  services,
  servicesOf,
} from './service_data'

/** Latest time to order each kind of viewing, in minutes before the auction starts. */
const STOPS: Record<number, number | undefined> = { [ACCOMPANIED_VIEWING]: 2_880, [VIEWING]: 360 }

/**
 * Keys that `shown` removes from a response. `buyer` and `lot` are whole sandbox records, linked
 * here only for lookups.
 */
const HIDDEN = ['buyer', 'lot', 'id_payment', 'gone']

/**
 * Adds the routes for services that buyers order from the platform: viewing a lot before the auction, and collecting it
 * afterwards.
 */
export function onSiteServiceRoutes(app: Hono, world: World): void {
  world.data(services)
  const shown = (c: Context, service: KeptService) => ({
    ...Object.fromEntries(Object.entries(service).filter(([key]) => !HIDDEN.includes(key))),
    order_ref_str: service.lot.name_goods,
    url_pic: mainPictureOf(c, service.lot),
  })
  // Searches only the user's own services, so somebody else's id is refused just like an unknown
  // one. Deleted services are still found, so a handler that must exclude them has to check
  // `gone`, for instance through `isPayable`.
  const withService = (c: Context, id: unknown, run: (service: KeptService, person: Person) => Response) =>
    withSignedIn(c, world, (person) => {
      const found = servicesOf(world, person).find(({ id_serv_order }) => id_serv_order === Number(id))
      return found ? run(found, person) : refuseWith(c, '服务订单不存在')
    })

  const stops = {
    [settings.accompaniedStopParameter]: STOPS[ACCOMPANIED_VIEWING],
    [settings.viewingStopParameter]: STOPS[VIEWING],
  }
  for (const [id, value] of Object.entries(stops))
    app.get(`/anon/goods/auction/bizparam/${id}`, (c) => ok(c, { param_value: String(value) }))
  app.get('/anon/goods/first/pic/:lot', (c) => {
    const lot = lotOf(world, c.req.param('lot'))
    return ok(c, lot && { url_pic: mainPictureOf(c, lot) })
  })

  app.get('/serv/list', (c) =>
    ok(
      c,
      Object.entries(SERVICE_KINDS).map(([id, kind]) => ({ id_serv: Number(id), name_serv: `${kind!.name}服务` })),
    ),
  )
  app.get('/serv/prices/:kind', (c) =>
    ok(c, [
      { type_calc: 2, price: 29_800 },
      { type_calc: 1, price: 9_800 },
    ]),
  )

  // ---- Services that users have ordered ----

  app.get('/serv/order/list', (c) =>
    withSignedIn(c, world, (person) => {
      // Pages count from 1: page 2 with size 10 takes the items at index 10 to 19. Deleted
      // services are dropped before the slice, so the totals agree with the pages.
      const [page, size] = [Number(c.req.query('currentPage')), Number(c.req.query('pageSize'))]
      const all = servicesOf(world, person).filter(({ gone }) => !gone)
      const list = all.slice((page - 1) * size, page * size).map((one) => shown(c, one))
      return ok(c, { list, totalCount: all.length, totalPage: Math.ceil(all.length / size) })
    }),
  )
  // Visitors who aren't signed in get 0 instead of a refusal, because no service belongs to an
  // undefined person.
  app.get('/serv/order/count/unpay', (c) => ok(c, servicesOf(world, world.personOf(c)).filter(isPayable).length))
  app.get('/serv/order/index', (c) =>
    world.personOf(c)?.company ? ok(c) : c.json({ response_status: 'NO_ROLE', message: '您没有权限查看' }),
  )
  // The pattern accepts only five-digit ids that start with 7, which keeps words such as `list`
  // and `index` out of this route.
  app.get('/serv/order/:lot{7\\d{4}}', (c) =>
    withSignedIn(c, world, (person) => {
      // Group 2 asks for pick-ups. Any other value, or none, asks for both kinds of viewing.
      const [lot, picked] = [Number(c.req.param('lot')), c.req.query('group') === '2']
      const found = servicesOf(world, person).filter(
        // A paid service counts even if the user has deleted it from his list, because the platform still provides it.
        (one) => one.order_ref === lot && (one.id_serv === PICK_UP) === picked && !(one.gone && one.pay_flag < 2),
      )
      return ok(
        c,
        found.map((one) => shown(c, one)),
      )
    }),
  )
  app.get('/serv/:id/order', (c) => withService(c, c.req.param('id'), (service) => ok(c, shown(c, service))))

  app.post('/serv/order/add', async (c) => {
    // The body is read first because the callback of `withSignedIn` is synchronous and can't await
    // it.
    const { id_serv, order_ref, id_contact } = await requestFieldsOf(c)
    return withSignedIn(c, world, (buyer) => {
      const [kind, lot] = [Number(id_serv), lotOf(world, order_ref)]
      if (!lot || !SERVICE_KINDS[kind] || !buyer.company) return refuseWith(c, '无法购买该服务')
      const contact = contactsOf(world, buyer).find((one) => one.id_contact === Number(id_contact))
      // Obstacles of the lot are reported before a missing contact. Past this check a contact
      // exists, which `contact!` below relies on.
      const why = refusalReason(world, buyer, kind, lot) || (!contact && '请选择联系人')
      if (why) return refuseWith(c, why)
      return ok(c, shown(c, addService(world, { buyer, lot, id_serv: kind, id_contact: contact!.id_contact })))
    })
  })
  app.post('/serv/order/update', async (c) => {
    const { id_serv_order, id_serv, id_contact } = await requestFieldsOf(c)
    return withService(c, id_serv_order, (service, person) => {
      if (!isPayable(service)) return refuseWith(c, '该服务已不能修改')
      if (id_contact) {
        const contact = contactsOf(world, person).find((one) => one.id_contact === Number(id_contact))
        if (!contact) return refuseWith(c, '联系人不存在')
        service.id_contact = contact.id_contact
      }
      return id_serv && Number(id_serv) !== service.id_serv
        ? changeKind(c, service, Number(id_serv))
        : ok(c, shown(c, service))
    })
  })
  app.post('/serv/order/:id/:kind/change', (c) =>
    withService(c, c.req.param('id'), (service, buyer) => {
      const kind = Number(c.req.param('kind'))
      // An unpaid order is altered in place. A paid one is closed and replaced by a new order, and
      // only from an accompanied to a plain viewing that hasn't started.
      if (isPayable(service)) return changeKind(c, service, kind)
      const { lot, id_serv, id_contact, amount } = service
      if (service.pay_flag !== 2 || service.state_order !== 1 || id_serv !== ACCOMPANIED_VIEWING || kind !== VIEWING)
        return refuseWith(c, '该服务已不能转换')
      // State 4 takes the former order out of the duplicate check in `refusalReason`, and keeps
      // `servicesOf` from refunding it. It also stops the timers of `billService`, which go on
      // only from states 1 and 2.
      service.state_order = 4
      // The buyer has already paid for the former service, so he pays only the difference.
      const given = { buyer, lot, id_serv: kind, id_contact }
      // With the prices in `service_data.ts`, the new order costs 98,000 - 68,000 = 30,000, which
      // is 30 yuan.
      return ok(c, shown(c, addService(world, given, { former: service, paid: amount })))
    }),
  )
  /** Changes an unpaid viewing into the other kind of viewing, which has another price. */
  function changeKind(c: Context, service: KeptService, kind: number): Response {
    // `STOPS` has entries only for the two viewings, so this also refuses pick-ups and unknown
    // kinds as the target.
    if (service.id_serv === PICK_UP || !STOPS[kind]) return refuseWith(c, '该服务已不能转换')
    Object.assign(service, { id_serv: kind, amount: priceOf(world, kind, service.lot), ltm_update: world.now() })
    // The bill copies the amount when it is created, so it must be made again, and only after the
    // new price is set.
    billService(world, service)
    return ok(c, shown(c, service))
  }
  app.post('/serv/order/:id/delete', (c) =>
    withService(c, c.req.param('id'), (service) => {
      if (service.state_order === 2) return refuseWith(c, '服务进行中，不能删除')
      // The record stays, because a paid service must still show up under its lot. An unpaid one
      // stops being payable, which also closes its bill.
      service.gone = true
      return ok(c)
    }),
  )
  app.get('/wechatpay/query', (c) =>
    withService(c, c.req.query('out_trade_no'), ({ pay_flag, id_serv }) => ok(c, { pay_flag, id_serv })),
  )

  // ---- Contacts: people whom the platform calls about a service ----

  const withContacts = (c: Context, run: (own: Contact[], found?: Contact) => Response) =>
    withSignedIn(c, world, (person) => {
      // This is the stored array itself, so handlers must change it with `push` and `splice`
      // rather than build a new one. `found` stays undefined on routes without an `:id`, since NaN
      // equals no id.
      const own = contactsOf(world, person)
      return run(
        own,
        own.find(({ id_contact }) => id_contact === Number(c.req.param('id'))),
      )
    })
  /**
   * Makes exactly one contact the default. If the contact that was just added or changed (`latest`) is marked as
   * default, it replaces the former one.
   */
  const settle = (own: Contact[], latest = own[0]!) => {
    // If nobody is marked, `latest` becomes the default. So deleting the default contact promotes
    // the first one left, and unmarking the only default has no effect. The list must not be
    // empty.
    const chosen = latest.is_default ? latest : (own.find(({ is_default }) => is_default) ?? latest)
    for (const one of own) one.is_default = one === chosen ? 1 : ''
  }
  // Converts request fields to the stored types. Without the mark, `is_default` is an empty
  // string, which `settle` treats as false.
  const written = ({ name, sex, phone, email, is_default }: Record<string, unknown>) => ({
    name: String(name),
    sex: Number(sex),
    phone: String(phone),
    email: String(email),
    is_default: Number(is_default) === 1 ? (1 as const) : ('' as const),
  })
  app.get('/contact/default', (c) =>
    withContacts(c, (own) =>
      ok(
        c,
        own.find(({ is_default }) => is_default),
      ),
    ),
  )
  app.get('/contact/list', (c) => withContacts(c, (own) => ok(c, own)))
  app.get('/contact/query/:id', (c) => withContacts(c, (_, found) => ok(c, found)))
  app.post('/contact/add', async (c) => {
    const fields = await requestFieldsOf(c)
    return withContacts(c, (own) => {
      if (!fields.name || !fields.phone || !fields.email) return refuseWith(c, '请填写完整的联系人信息')
      own.push({ id_contact: world.newId(), ...written(fields) })
      settle(own, own.at(-1))
      return ok(c)
    })
  })
  app.post('/contact/update', async (c) => {
    const fields = await requestFieldsOf(c)
    return withContacts(c, (own) => {
      const found = own.find(({ id_contact }) => id_contact === Number(fields.id_contact))
      if (!found) return refuseWith(c, '联系人不存在')
      // `written` returns no id, so the contact keeps its own and services that refer to it stay
      // valid.
      Object.assign(found, written(fields))
      settle(own, found)
      return ok(c)
    })
  })
  app.post('/contact/del/:id', (c) =>
    withContacts(c, (own, found) => {
      if (!found) return refuseWith(c, '联系人不存在')
      // `settle` needs at least one contact to choose from, so the last one can't be deleted.
      if (own.length === 1) return refuseWith(c, '至少保留一位联系人！')
      own.splice(own.indexOf(found), 1)
      settle(own)
      return ok(c)
    }),
  )
}

/** Returns the reason why the user can't order this service for the lot, or undefined if he can. */
function refusalReason(world: World, buyer: Person, kind: number, lot: KeptLot): string | undefined {
  // Guangdong's division codes run from 440000 to 449999, and Hong Kong's is 810000. So 440300
  // passes and 450000 doesn't. Plain viewings are exempt from this limit.
  const place = Number(lot.id_division)
  const near = (place >= 440_000 && place < 450_000) || place === 810_000
  if (kind !== VIEWING && !near) return '暂时只支持广东、香港地区购买该服务'
  // A pick-up needs the lot's order to belong to the buyer's company, so a colleague of the bidder
  // can order it too. The caller must have checked that the buyer has a company, or two undefined
  // ids would match. Viewings have a deadline instead: at exactly 2,880 minutes (48 hours) before
  // the start, an accompanied one is already refused.
  if (kind === PICK_UP) {
    const order = world.data(auctionOrders).get(lot.id_order ?? 0)
    if (order?.id_company_buyer !== buyer.company?.company_id) return '您未竞买成功，不能购买服务'
  } else if (lot.ltm_auction_start - world.now() <= STOPS[kind]! * MINUTE) return '已过该服务的购买截止时间'
  // Both kinds of viewing block each other, while pick-ups count separately. A paid service blocks
  // unless it was replaced (state 4), even when completed. An unpaid one blocks only while it can
  // be paid, and a refunded one doesn't block.
  const same = servicesOf(world, buyer).find(
    (one) =>
      one.lot === lot &&
      (one.id_serv === PICK_UP) === (kind === PICK_UP) &&
      (one.pay_flag === 2 ? one.state_order !== 4 : isPayable(one)),
  )
  return same && '您已购买过该商品的服务，请勿重复购买'
}
