import type { Context, Hono } from 'hono'
import { keywordsOf } from '../../src/prospecting/companies/keywords'
import { ok, type Person, refuseWith, requestFieldsOf, withSignedIn, type World } from '../world/world'
import { INDUSTRIES } from './industries'
import { addressCountOf, favouritesOf, type KeptProspect, lastMails, prospects, prospectsIn } from './prospects'

/**
 * Routes for the prospecting database, in which sellers find companies as new customers: search, details and
 * favourites. Also tells whether a user has paid for prospecting.
 */
export function prospectRoutes(app: Hono, world: World): void {
  /** Calls `run` with the signed-in user and with the company of the prospecting database whose id is in the path. */
  const about = (c: Context, run: (company: KeptProspect, person: Person) => Response) =>
    withSignedIn(c, world, (person) => {
      const company = world.data(prospects).get(Number(c.req.param('id')))
      return company ? run(company, person) : refuseWith(c, '企业不存在')
    })

  app.get('/anon/epc/get/prods/:parent', (c) => {
    const parent = Number(c.req.param('parent'))
    const level = parent ? INDUSTRIES.find(({ id }) => id === parent)?.below : INDUSTRIES
    return ok(
      c,
      (level ?? []).map(({ id, name }) => ({ id, name })),
    )
  })

  app.post('/epc/search', async (c) => {
    const { name, currentPage, pageSize, ...filter } = await requestFieldsOf(c)
    const [page, size, text] = [Number(currentPage) || 1, Number(pageSize) || 10, String(name ?? '')]
    return withSignedIn(c, world, (person) => {
      const mailed = lastMails(world, person)
      const found = prospectsIn(world, filter).filter(
        (one) => one.name.includes(text) || keywordsOf(one.prod_2).includes(text),
      )
      const list = found.slice((page - 1) * size, page * size).map((one) => {
        const { id, name, prod_1, prod_2, tel, epcContacts } = one
        return { id, name, prod_1, prod_2, tel, epcContacts, lastMail: mailed.get(id) ?? '' }
      })
      return ok(c, { list, currentPage: page, totalCount: found.length, totalPage: Math.ceil(found.length / size) })
    })
  })
  app.post('/epc/detail/:id', (c) =>
    about(c, (company, person) => ok(c, { ...company, lastMail: lastMails(world, person).get(company.id) ?? '' })),
  )
  app.post('/epc/store/detail/:id', (c) => about(c, (company) => ok(c, company)))
  app.post('/epc/get/:id', (c) => about(c, (company) => ok(c, addressCountOf(company))))

  app.get('/epc/store/list', (c) =>
    withSignedIn(c, world, (person) => {
      const [page, size] = [Number(c.req.query('page')) || 1, Number(c.req.query('size')) || 10]
      const [kept, mailed] = [favouritesOf(world, person), lastMails(world, person)]
      const list = kept.slice((page - 1) * size, page * size).map((id) => ({
        id_epc: id,
        latest_send: mailed.get(id),
      }))
      return ok(c, { list, totalCount: kept.length, totalPage: Math.ceil(kept.length / size) })
    }),
  )
  app.get('/epc/get/store/:id', (c) => about(c, ({ id }, person) => ok(c, favouritesOf(world, person).includes(id))))
  const keep = (c: Context, on: boolean) =>
    about(c, ({ id }, person) => {
      const kept = favouritesOf(world, person)
      if (kept.includes(id)) kept.splice(kept.indexOf(id), 1)
      if (on) kept.unshift(id)
      return ok(c)
    })
  app.post('/epc/store/:id', (c) => keep(c, true))
  app.post('/epc/cancel/store/:id', (c) => keep(c, false))

  /** Role 10 marks users with a paid prospecting plan. */
  const identity = (c: Context, person: Person | undefined) =>
    person?.roles.includes(10) ? ok(c, { uid: person.user.uid }) : refuseWith(c, '您还未开通拓客')
  app.get('/epcorder/identity', (c) => withSignedIn(c, world, (person) => identity(c, person)))
  app.get('/epcorder/identity/:uid', (c) =>
    withSignedIn(c, world, () =>
      identity(
        c,
        world.people.find(({ user }) => user.uid === c.req.param('uid')),
      ),
    ),
  )

  app.get('/cert/get/company/:name', (c) =>
    withSignedIn(c, world, () => {
      const company = [...world.companies.values()].find(({ company_name }) => company_name === c.req.param('name'))
      return ok(c, company ? { id: company.company_id, name: company.company_name } : null)
    }),
  )
}
