import type { Context, Hono } from 'hono'
import type { Store } from '../../src/trade/store/store'
import { isPicture, keepFile } from '../order/pictures'
import { market } from '../world/market'
import { ok, type Person, refuseWith, requestFieldsOf, withSignedIn, type World } from '../world/world'
import { storeRecordOf } from './deposit_data'

/** The texts that an owner can edit in his store's record, with their maximum lengths. */
const TEXTS = {
  name: 50, // the app's form allows 20, but a new store has the name of its company, which can be longer
  tel: 44,
  qq: 44,
  wechat: 20,
  email: 50,
  web_site: 50,
  products: 94,
  addr_shop: 50,
  desc_shop: 1_000,
} satisfies Partial<Record<keyof Store, number>>
const MOST_BYTES = 2 * 1_024 * 1_024

export const newStore = (id_company: number, name: string, now: number): Store => ({
  id_company,
  name,
  state: 1,
  level: 0,
  ltm_create: now,
  ltm_expire: 0,
  num_star: 0,
  deposit: 0,
  tel: '',
  qq: '',
  wechat: '',
  email: '',
  web_site: '',
  products: '',
  addr_shop: '',
  desc_shop: '',
})

export const isStoreOpen = (store: Store | undefined, world: World): boolean =>
  store?.state === 2 && store.ltm_expire > world.now()

const uncertified = (c: Context) => c.json({ response_status: 'NO_ROLE', message: '请先完成实名认证' })

/** Calls `run` if the signed-in user may manage his company's store (role 1: member, role 2: administrator). */
export function asOwner(c: Context, world: World, run: (id_company: number, person: Person) => Response): Response {
  return withSignedIn(c, world, (person) => {
    if (!person.company) return uncertified(c)
    if (!person.roles.some((role) => role <= 2)) return refuseWith(c, '您的权限不足，请联系公司管理员')
    return run(person.company.company_id, person)
  })
}

/** Routes for a store's record and pictures, which its owner edits. */
export function storeRoutes(app: Hono, world: World): void {
  const { stores, pictures } = world.data(market)

  /** Copies the texts in `fields` into the store's record. Returns an error if a text is invalid. */
  function write(store: Store, fields: Record<string, unknown>): string | undefined {
    for (const [name, most] of Object.entries(TEXTS)) {
      const text = fields[name] ?? ''
      if (typeof text !== 'string' || text.length > most) return '店铺资料格式有误'
    }
    if (fields.name === '') return '店铺名称不能为空'
    for (const name of Object.keys(TEXTS)) if (name in fields) Object.assign(store, { [name]: fields[name] })
  }

  app.get('/icshop/info', (c) => {
    const company = world.personOf(c)?.company
    return company ? ok(c, storeRecordOf(world, company.company_id)) : uncertified(c)
  })
  app.post('/icshop/create', async (c) => {
    const fields = await requestFieldsOf(c)
    return asOwner(c, world, (id, { company }) => {
      const store = stores.get(id) ?? newStore(id, company!.company_name, world.now())
      const fault = write(store, fields)
      if (fault) return refuseWith(c, fault)
      stores.set(id, store)
      return ok(c)
    })
  })
  app.post('/icshop/update', async (c) => {
    const fields = await requestFieldsOf(c)
    return asOwner(c, world, (id) => {
      const store = stores.get(id)
      const fault = store ? write(store, fields) : '店铺不存在'
      return fault ? refuseWith(c, fault) : ok(c)
    })
  })

  const without = (id: number, slot: number) => (pictures.get(id) ?? []).filter(({ index_pic }) => index_pic !== slot)
  app.post('/icshop/pic/:slot', async (c) => {
    const { shop_img } = await c.req.parseBody()
    const slot = Number(c.req.param('slot'))
    // The real servers send this response as JSON text with the content type text/plain, so the sandbox does too.
    const body = await asOwner(c, world, (id) => {
      // SVG files are refused, because they can contain scripts.
      if (!isPicture(shop_img) || !/\/(png|jpeg|webp|gif)$/.test(shop_img.type)) return refuseWith(c, '请上传图片')
      if (shop_img.size > MOST_BYTES) return refuseWith(c, '图片大小不能超过2M')
      if (!(slot >= 1 && slot <= 10)) return refuseWith(c, '图片位置有误')
      const all = [...without(id, slot), { index_pic: slot, url_pic: keepFile(world, shop_img) }]
      // The pictures are sorted, because lists of stores show the first one as the logo.
      pictures.set(
        id,
        all.sort((a, b) => a.index_pic - b.index_pic),
      )
      return ok(c)
    }).text()
    return c.text(body)
  })
  app.post('/icshop/delpic/:slot', (c) =>
    asOwner(c, world, (id) => {
      pictures.set(id, without(id, Number(c.req.param('slot'))))
      return ok(c)
    }),
  )
}
