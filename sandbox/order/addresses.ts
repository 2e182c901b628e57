import type { Context, Hono } from 'hono'
import type { Address } from '../../src/trade/order/address'
import { addressesOf } from '../world/addresses'
import { ok, type Person, refuseWith, requestFieldsOf, withSignedIn, type World } from '../world/world'

/** Routes for delivery addresses. All members of a company share them. */
export function addressRoutes(app: Hono, world: World): void {
  const idOf = (c: Context) => Number(c.req.param('id'))
  const known = (person: Person, id: number) => addressesOf(world, person).find((one) => one.id === id)

  app.get('/company/address/list', (c) => withSignedIn(c, world, (person) => ok(c, addressesOf(world, person))))
  app.get('/company/address/:id', (c) =>
    withSignedIn(c, world, (person) => {
      const address = known(person, idOf(c))
      return address ? ok(c, address) : refuseWith(c, '收货地址不存在')
    }),
  )

  /** Copies the sent fields into an address. If this address becomes the default, the former default loses its mark. */
  function save(person: Person, address: Address, sent: Record<string, unknown>): Address {
    const text = (name: 'uname' | 'phone' | 'address' | 'id_division' | 'address_text') =>
      String(sent[name] ?? address[name])
    const { id } = address
    const is_default = Number(sent.is_default) ? 1 : 0
    if (is_default) for (const other of addressesOf(world, person)) other.is_default = 0
    return Object.assign(address, {
      id,
      uname: text('uname'),
      phone: text('phone'),
      address: text('address'),
      id_division: text('id_division'),
      address_text: text('address_text'),
      is_default,
    })
  }
  const missing = ({ uname, phone, address, id_division }: Record<string, unknown>) =>
    !uname || !phone || !address || !id_division ? '请填写完整的收货信息' : ''

  app.post('/company/address/create', async (c) => {
    const sent = await requestFieldsOf(c)
    return withSignedIn(c, world, (person) => {
      if (missing(sent)) return refuseWith(c, missing(sent))
      const own = addressesOf(world, person)
      // A buyer's first address becomes the default, so that the app preselects it for new orders.
      const address = save(person, { id: world.newId() } as Address, own.length ? sent : { ...sent, is_default: 1 })
      own.push(address)
      return ok(c, address)
    })
  })
  app.post('/company/address/update', async (c) => {
    const sent = await requestFieldsOf(c)
    return withSignedIn(c, world, (person) => {
      const address = known(person, Number(sent.id))
      if (!address) return refuseWith(c, '收货地址不存在')
      return missing(sent) ? refuseWith(c, missing(sent)) : ok(c, save(person, address, sent))
    })
  })
  app.get('/company/address/del/:id', (c) =>
    withSignedIn(c, world, (person) => {
      const own = addressesOf(world, person)
      const place = own.findIndex(({ id }) => id === idOf(c))
      if (place < 0) return refuseWith(c, '收货地址不存在')
      own.splice(place, 1)
      return ok(c)
    }),
  )
}
