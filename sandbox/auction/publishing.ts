import type { Context, Hono } from 'hono'
import { leadingBid } from '../../src/auction/bidding/bids'
import { settings } from '../../src/settings'
import { notify } from '../world/notices'
import { ok, type Person, refuseWith, requestFieldsOf, withSignedIn, type World } from '../world/world'
import { awaitStart } from './bidding'
import {
  addLot,
  type KeptLot,
  lotOf,
  lotRecord,
  lots,
  mainPictureOf,
  MINUTE,
  REJECTION_REASONS,
  valuationOf,
} from './lots'

const REVIEW_TIME = 6_000
const MIN_LEAD_MINUTES = 2_880
const DURATIONS = { '1小时': 60, '2小时': 120, '4小时': 240, '1天': 1_440, '3天': 4_320 }
/**
 * Fields of a lot that the seller can change with `/goods/update`. Other requests change the prices and quantities
 * (`TERMS`), the state and the times.
 */
const DRAFT = 'name_goods catelog_goods is_green has_tax type_delivery id_division day_duration_deal'.split(' ')
const AMOUNTS = ['money_start', 'money_step', 'money_deposit']
const TERMS = ['is_unit_price', 'amount_goods', 'amount_quantifier', 'money_unit', ...AMOUNTS]

const isDraft = ({ state_goods, flag_evaluate }: KeptLot) => state_goods === 1 && flag_evaluate !== 1
const canWrite = (lot: KeptLot) => isDraft(lot) || [3, -1, -3].includes(lot.state_goods)

/** Calls `run` with the lot in the path, if it belongs to the signed-in user's company. */
export function withOwnLot(c: Context, world: World, run: (lot: KeptLot) => Response): Response {
  return withSignedIn(c, world, ({ company }) => {
    const lot = lotOf(world, c.req.param('lot'))
    return lot && lot.id_company === company?.company_id ? run(lot) : refuseWith(c, '商品不存在')
  })
}

/** Adds the routes for a seller's own lots: drafts, valuation, review, and putting a lot up for auction. */
export function lotPublishingRoutes(app: Hono, world: World): void {
  const all = world.data(lots)
  const lotsOf = (person?: Person) =>
    [...all.values()]
      .filter(({ id_company }) => id_company === person?.company?.company_id)
      .sort((a, b) => b.ltm_create - a.ltm_create)

  for (const [id, value] of Object.entries({
    [settings.shelfLeadParameter]: MIN_LEAD_MINUTES,
    [settings.deliveryTimeParameter]: 4_320,
  }))
    app.get(`/anon/goods/auction/bizparam/${id}`, (c) => ok(c, { param_value: String(value) }))
  app.get('/goods/auction/bizparams', (c) => {
    const entries = c.req.query('id_parent') === settings.shelfDurationsParameter ? Object.entries(DURATIONS) : []
    return ok(
      c,
      entries.map(([param_name, minutes]) => ({ param_name, param_value: String(minutes) })),
    )
  })

  /**
   * Returns a request handler that calls `run` with the lot in the path, if it belongs to the caller's company. Refuses
   * the request if `may` returns false for the lot, for example because of its state.
   */
  const handleIf = (may: (lot: KeptLot) => boolean, run: (lot: KeptLot, c: Context) => Response) => (c: Context) =>
    withOwnLot(c, world, (lot) => (may(lot) ? run(lot, c) : refuseWith(c, '商品状态已变更，请刷新后重试')))

  // ---- Lists of the seller's own lots ----

  app.get('/goods/list/query', (c) =>
    withSignedIn(c, world, (person) => {
      const list = lotsOf(person).map((lot) => ({
        ...lotRecord(lot),
        url_pic: mainPictureOf(c, lot),
        price_simple: lot.state_goods === 8 ? leadingBid(lot.bids)?.price_bid : lot.money_start,
        amount_simple: lot.amount_goods,
      }))
      return ok(c, list, { server_time: world.now() })
    }),
  )
  app.get('/goods/draft/count', (c) =>
    ok(c, lotsOf(world.personOf(c)).filter(({ state_goods }) => state_goods < 4).length),
  )
  app.get('/goods/list', (c) => {
    const person = world.personOf(c)
    if (!person?.company) return c.json({ response_status: 'NO_ROLE', message: '您没有权限查看' })
    return ok(
      c,
      lotsOf(person).map(({ name_goods }) => ({ name_goods })),
    )
  })

  // ---- Create and edit a lot ----

  app.post('/goods/create', async (c) => {
    const name = String((await requestFieldsOf(c)).name_goods ?? '').trim()
    return withSignedIn(c, world, ({ company }) => {
      if (!company) return refuseWith(c, '请先完成企业实名认证')
      if (name.length < 5 || name.length > 30) return refuseWith(c, '商品名称需为5到30个字符')
      return ok(c, { id: addLot(world, company.company_id, name).id_goods_revision })
    })
  })
  app.get('/goods/getdraft/:lot', (c) => withOwnLot(c, world, (lot) => ok(c, lotRecord(lot))))

  /** Changes fields of a lot. If the lot was already approved, it becomes a draft again and needs another review. */
  function write(lot: KeptLot, names: string[], sent: Record<string, unknown>): void {
    const changed = names.filter((name) => name in sent && String(sent[name]) !== String(lot[name as keyof KeptLot]))
    for (const name of changed) Object.assign(lot, { [name]: sent[name] ?? '' })
    if (lot.state_goods === 3 && changed.length) lot.state_goods = 1
  }
  app.post('/goods/update', async (c) => {
    const sent = await requestFieldsOf(c)
    return withSignedIn(c, world, ({ company }) => {
      const lot = lotOf(world, sent.id_goods_revision)
      if (!lot || lot.id_company !== company?.company_id) return refuseWith(c, '商品不存在')
      if (!canWrite(lot)) return refuseWith(c, '当前状态不可以修改')
      if (String(sent.name_goods ?? '').length > 30) return refuseWith(c, '商品名称不能超过30个字符')
      write(lot, DRAFT, sent)
      return ok(c)
    })
  })
  app.post('/goods/auction/update/pros/:lot', async (c) => {
    const sent = await requestFieldsOf(c)
    const whole = AMOUNTS.every((name) => Number.isSafeInteger(Number(sent[name])) && Number(sent[name]) >= 0)
    return handleIf(canWrite, (lot) => {
      if (!whole) return refuseWith(c, '金额格式有误')
      write(lot, TERMS, sent)
      return ok(c)
    })(c)
  })

  // ---- Change the state of a lot ----

  /**
   * Ends a review or valuation after six seconds, and notifies the seller. `judge` sets the result. Does nothing if the
   * seller has withdrawn his request in the meantime.
   */
  function endReviewLater(lot: KeptLot, judge: () => [type_msg: number, content_msg: string]): void {
    const asked = (lot.asked = world.newId())
    world.after(REVIEW_TIME, () => {
      if (lot.asked !== asked) return
      const [type_msg, content_msg] = judge()
      const text = `您的竞品 <b>${lot.name_goods}</b> ${content_msg}`
      notify(world, Number(lot.id_company), { type_msg, id_ref: lot.id_goods_revision, content_msg, text })
    })
  }
  const missing = (lot: KeptLot) => {
    if (!lot.money_start || !lot.money_step || !lot.money_deposit) return '请填写底价、加价幅度和保证金'
    if (!lot.pictures.length || !lot.papers.length) return '请上传商品图片和物料清单'
    return ''
  }
  const refused = (lot: KeptLot) => DRAFT.some((name) => String(lot[name as keyof KeptLot]).includes('退回'))

  app.post(
    '/goods/submission/:lot',
    handleIf(canWrite, (lot, c) => {
      if (missing(lot)) return refuseWith(c, missing(lot))
      Object.assign(lot, { state_goods: 2, flag_evaluate: 0, reasons: [] })
      endReviewLater(lot, () => {
        lot.state_goods = refused(lot) ? -1 : 3
        if (lot.state_goods === 3) return [10, '审核通过']
        lot.reasons = [...REJECTION_REASONS]
        return [11, '审核被拒']
      })
      return ok(c, lotRecord(lot))
    }),
  )
  app.post(
    '/goods/evaluate/:lot',
    handleIf(canWrite, (lot, c) => {
      if (missing(lot)) return refuseWith(c, missing(lot))
      Object.assign(lot, { state_goods: 1, flag_evaluate: 1, valued: undefined })
      endReviewLater(lot, () => {
        Object.assign(lot, { flag_evaluate: 2, valued: valuationOf(lot) })
        return [12, '估价完成']
      })
      return ok(c, lotRecord(lot))
    }),
  )
  /** Sends the platform's valuation of a lot. The response has no `data` if the lot hasn't been valued. */
  app.get('/goods/evaluate/:lot', (c) => withOwnLot(c, world, ({ valued }) => ok(c, valued)))
  app.get('/goods/rejectdetail/:lot{7\\d{4}}', (c) => withOwnLot(c, world, ({ reasons }) => ok(c, reasons)))

  const becomeDraft = (lot: KeptLot, c: Context) => {
    Object.assign(lot, { state_goods: 1, flag_evaluate: 0, asked: undefined })
    return ok(c)
  }
  const isValued = (lot: KeptLot) => lot.state_goods === 1 && lot.flag_evaluate === 1
  app.post(
    '/goods/revoke/submission/:lot',
    handleIf(({ state_goods }) => state_goods === 2, becomeDraft),
  )
  app.post('/goods/revoke/evaluate/:lot', handleIf(isValued, becomeDraft))
  app.post(
    '/goods/del/draft/:lot',
    handleIf(
      ({ state_goods }) => state_goods === 1,
      (lot, c) => {
        lot.asked = undefined
        all.delete(lot.id_goods_revision)
        return ok(c)
      },
    ),
  )

  /** Copies an unsold lot into a new draft. The seller can do this only once for each lot. */
  app.post(
    '/goods/reedit/:lot',
    handleIf(
      ({ state_goods, flag_edit }) => state_goods === 10 && !flag_edit,
      (lot, c) => {
        const fresh = addLot(world, Number(lot.id_company), lot.name_goods)
        for (const name of [...DRAFT, ...TERMS, 'pictures', 'samples', 'papers'] as (keyof KeptLot)[])
          Object.assign(fresh, { [name]: structuredClone(lot[name]) })
        lot.flag_edit = 1
        return ok(c, { id: fresh.id_goods_revision })
      },
    ),
  )

  app.post('/goods/puton/:lot', async (c) => {
    const sent = await requestFieldsOf(c)
    const [start, end] = [Number(sent.ltm_auction_start), Number(sent.ltm_auction_end)]
    const dura_auction = (end - start) / MINUTE
    const putOn = (lot: KeptLot) => {
      if (!Object.values(DURATIONS).includes(dura_auction)) return refuseWith(c, '竞买时长有误')
      if (start < world.now() + (MIN_LEAD_MINUTES - 1) * MINUTE) return refuseWith(c, '竞买时间过早，请重新选择')
      const limit = lot.money_start + 40 * lot.money_step
      Object.assign(lot, { state_goods: 7, ltm_auction_start: start, ltm_auction_end: end, dura_auction, limit })
      awaitStart(world, lot)
      return ok(c)
    }
    return handleIf(({ state_goods }) => state_goods === 3, putOn)(c)
  })
}
