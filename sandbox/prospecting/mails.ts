import type { Context, Hono } from 'hono'
import { changeCoins } from '../world/coins'
import { DAY } from '../world/orders'
import { holderOf, purseOf } from '../world/purses'
import { ok, type Person, refuseWith, requestFieldsOf, withSignedIn, type World } from '../world/world'
import { INDUSTRIES } from './industries'
import {
  addMailing,
  colleaguesOf,
  countMailsBy,
  mailCountOf,
  type Mailing,
  mailingsOf,
  type Recipient,
  seedMails,
  templatesOf,
} from './mail_data'
import { addressCountOf, lastMails, prospects, prospectsIn } from './prospects'

/** Price of a mail to one address, in 1/1,000 yuan. */
const PRICE = 50

/** Routes for advertising mails to companies: templates, sending, the list of sent mails, and statistics. */
export function mailRoutes(app: Hono, world: World): void {
  seedMails(world)
  for (const part of [templates, sending, sentMails, statistics]) part(app, world)
}

function templates(app: Hono, world: World): void {
  const withTemplate = (
    c: Context,
    run: (kept: ReturnType<typeof templatesOf>, place: number) => Response,
    id: unknown,
  ) =>
    withSignedIn(c, world, (person) => {
      const kept = templatesOf(world, person)
      const place = kept.findIndex((template) => String(template.id) === String(id))
      return place < 0 ? refuseWith(c, '模板不存在') : run(kept, place)
    })
  const id = (c: Context) => c.req.param('id')

  app.get('/epcmail/templates', (c) => withSignedIn(c, world, (person) => ok(c, templatesOf(world, person))))
  app.get('/epcmail/template/:id', (c) => withTemplate(c, (kept, place) => ok(c, kept[place]), id(c)))
  app.post('/epcmail/add/template', async (c) => {
    const { subject, body } = await requestFieldsOf(c)
    return withSignedIn(c, world, (person) => {
      if (!subject || !body) return refuseWith(c, '请填写邮件标题和内容')
      const template = { id: world.newId(), subject: String(subject), body: String(body), ltm_create: world.now() }
      templatesOf(world, person).push(template)
      return ok(c)
    })
  })
  app.post('/epcmail/update/template', async (c) => {
    const { id, subject, body } = await requestFieldsOf(c)
    const change = (kept: ReturnType<typeof templatesOf>, place: number) => {
      if (!subject || !body) return refuseWith(c, '请填写邮件标题和内容')
      Object.assign(kept[place]!, { subject: String(subject), body: String(body) })
      return ok(c)
    }
    return withTemplate(c, change, id)
  })
  app.get('/epcmail/del/template/:id', (c) =>
    withTemplate(
      c,
      (kept, place) => {
        kept.splice(place, 1)
        return ok(c)
      },
      id(c),
    ),
  )
}

function sending(app: Hono, world: World): void {
  /**
   * Sends a mail, and charges for each address: company members (role 1) pay with the company's coins, other users with
   * their own coins.
   */
  const send = (
    c: Context,
    person: Person,
    fields: Record<string, unknown>,
    mail: Pick<Mailing, 'many' | 'prod' | 'id_division' | 'to'>,
  ) => {
    const { subject, body } = fields
    if (!subject || !body) return refuseWith(c, '请填写邮件标题和内容')
    const count = mailCountOf(mail)
    if (!count) return refuseWith(c, '没有可以发送的邮箱')
    const { coins } = purseOf(world, person.roles.includes(1) ? holderOf(person) : person.user.id)
    const what = { desc: `推广邮件发送 ${count} 封`, val_desc: 31 }
    if (!changeCoins(world, coins, -count * PRICE, what)) return refuseWith(c, 'Kalvo币余额不足')
    addMailing(world, person, { ...mail, subject: String(subject), body: String(body) })
    return ok(c)
  }

  app.post('/epcmail/send/mail/1', async (c) => {
    const fields = await requestFieldsOf(c)
    return withSignedIn(c, world, (person) => {
      // A company that is listed twice in the request gets the mail twice, and both mails are charged.
      const to = listed(fields.companyIds).flatMap((id): Recipient[] => {
        const company = world.data(prospects).get(Number(id))
        return company ? [{ company, mails: addressCountOf(company) }] : []
      })
      return send(c, person, fields, { many: true, prod: String(fields.prod ?? ''), to })
    })
  })
  app.post('/epcmail/send/mail/2', async (c) => {
    const fields = await requestFieldsOf(c)
    return withSignedIn(c, world, (person) => {
      const company = world.data(prospects).get(Number(fields.id_company_recv))
      if (!company) return refuseWith(c, '企业不存在')
      const chosen = listed(fields.ids_contact).map(String)
      const { length } = company.epcContacts.filter(({ id, email }) => email && chosen.includes(String(id)))
      return send(c, person, fields, { many: false, prod: '', to: length ? [{ company, mails: length }] : [] })
    })
  })
  app.post('/epcmail/send/mail/random', async (c) => {
    const fields = await requestFieldsOf(c)
    const { prod_1, prod_2, total, hasSend, state_1, state_2, id_division } = fields
    return withSignedIn(c, world, (person) => {
      const mailed = lastMails(world, person)
      const left = prospectsIn(world, fields).filter(
        (one) => addressCountOf(one) && !(hasSend && world.now() - (mailed.get(one.id) ?? 0) < 7 * DAY),
      )
      const drawn = Array.from({ length: Math.min(Number(total) || 0, left.length) }, () => {
        const [company] = left.splice(Math.floor(Math.random() * left.length), 1)
        return { company: company!, mails: 1 }
      })
      if (!drawn.length) return refuseWith(c, '没有符合条件的公司')
      const region = state_1 ?? state_2 ?? id_division
      return send(c, person, fields, {
        many: true,
        prod: String(prod_2 || prod_1 || ''),
        id_division: region ? String(region) : undefined,
        to: drawn,
      })
    })
  })
}

function sentMails(app: Hono, world: World): void {
  const isOpen = ({ opens }: Recipient) => (opens && opens <= world.now() ? 1 : 0)
  const taskOf = (mail: Mailing) => {
    const { id_task, ltm_create, id_division, many, to } = mail
    const [first] = to
    const { prod_1, prod_2 } = first!.company
    const prod = many ? mail.prod : prod_2 || prod_1
    return {
      id_task,
      ltm_create,
      prod,
      id_division,
      total_company: to.length,
      total_mail: mailCountOf(mail),
      id_company_recv: many ? 0 : first!.company.id,
      name_company: many ? '' : first!.company.name,
      has_click: to.some(isOpen) ? 1 : 0,
    }
  }
  const own = (person: Person) => mailingsOf(world, person.user.uid).filter(({ deleted }) => !deleted)
  const withMail = (c: Context, id: unknown, run: (mail: Mailing) => Response) =>
    withSignedIn(c, world, (person) => {
      const mail = own(person).find(({ id_task }) => String(id_task) === String(id))
      return mail ? run(mail) : refuseWith(c, '邮件不存在')
    })

  app.post('/epcmail/mail', async (c) => {
    const { ltm_create, has_click, prod, ...page } = await requestFieldsOf(c)
    // Filtering by an industry also finds the mails to its sub-industries.
    const words = [prod, ...(INDUSTRIES.find(({ name }) => name === prod)?.below.map(({ name }) => name) ?? [])]
    return withSignedIn(c, world, (person) => {
      const found = own(person)
        .filter((mail) => mail.ltm_create >= (Number(ltm_create) || 0))
        .map(taskOf)
        .filter((task) => (!prod || words.includes(task.prod)) && (!has_click || task.has_click))
      return ok(c, pageOf(found, page))
    })
  })
  app.get('/epcmail/mail/:id', (c) =>
    withMail(c, c.req.param('id'), (mail) => ok(c, { ...taskOf(mail), subject: mail.subject, body: mail.body })),
  )
  app.post('/epcmail/mail/:id', (c) =>
    withMail(c, c.req.param('id'), (mail) => {
      mail.deleted = true
      return ok(c)
    }),
  )
  app.post('/epcmail/logs', async (c) => {
    const { id_mail, ...page } = await requestFieldsOf(c)
    return withMail(c, id_mail, ({ id_task, ltm_create, to }) => {
      const log = to.map((recipient, n) => {
        const { id, name, prod_1, prod_2 } = recipient.company
        return {
          id: id_task * 1_000 + n,
          id_company: id,
          id_mail: id_task,
          name_company: name,
          ltm_create,
          has_click: isOpen(recipient),
          prod: prod_2 || prod_1,
        }
      })
      return ok(c, pageOf(log, page))
    })
  })
  // The app suggests these companies for the next mail. Those that got their last mail longest ago come first.
  app.get('/epcmail/logs/forsend', (c) =>
    withSignedIn(c, world, (person) => {
      const mailed = [...lastMails(world, person)].sort(([, a], [, b]) => a - b)
      return ok(
        c,
        mailed.slice(0, 500).map(([id_company, ltm_update]) => ({ id_company, ltm_update })),
      )
    }),
  )
}

/**
 * Routes for statistics of sent mails per day and per industry. Administrators get a list for each member of their
 * company, other users only their own.
 */
function statistics(app: Hono, world: World): void {
  const respond = <T>(c: Context, count: (mails: Mailing[], uid: unknown) => T[], own = false) =>
    withSignedIn(c, world, (person) =>
      own || !person.roles.includes(2)
        ? ok(c, { selfList: count(mailingsOf(world, person.user.uid), person.user.id) })
        : ok(c, { list: colleaguesOf(world, person).map(({ user }) => count(mailingsOf(world, user.uid), user.uid)) }),
    )
  const countByDay = (c: Context, own?: true) => {
    const [from, to] = [Number(c.req.param('from')), Number(c.req.param('to'))]
    // `from` is midnight in the user's time zone, and the days are counted from there. The response identifies each day
    // by its noon, which stays on the right date even if the clocks change within the range.
    const within = ({ ltm_create }: Mailing) => ltm_create >= from && ltm_create < to
    const count = (all: Mailing[], uid: unknown) =>
      countMailsBy(all.filter(within), ({ ltm_create }) => ltm_create - ((ltm_create - from) % DAY) + DAY / 2).map(
        ([ltm_day, total]) => ({
          ltm_day,
          uid,
          total,
        }),
      )
    return respond(c, count, own)
  }
  const countByIndustry = (c: Context, own?: true) => {
    const count = (all: Mailing[], uid: unknown) =>
      countMailsBy(
        all.filter(({ prod }) => prod),
        ({ prod }) => prod,
      ).map(([prod, total]) => ({ prod, uid, total }))
    return respond(c, count, own)
  }
  app.get('/epcmail/count/day/:from/:to', (c) => countByDay(c))
  app.get('/epcmail/count/day/user/:from/:to', (c) => countByDay(c, true))
  app.get('/epcmail/count/prod/', (c) => countByIndustry(c))
  app.get('/epcmail/count/prod/user/', (c) => countByIndustry(c, true))
}

const listed = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])

function pageOf<T>(all: T[], { currentPage, pageSize }: Record<string, unknown>) {
  const [page, size] = [Number(currentPage) || 1, Number(pageSize) || 10]
  const list = all.slice((page - 1) * size, page * size)
  return { list, currentPage: page, totalCount: all.length, totalPage: Math.ceil(all.length / size) }
}
