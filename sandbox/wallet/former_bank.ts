import type { Hono } from 'hono'
import { ok, type Person, refuseWith, requestFieldsOf, withSignedIn, type World } from '../world/world'

interface Application {
  id: number
  /** State of the application. 2: in review, -1: refused, 4: approved, so the card is bound. */
  acct_status: number
  failure_msg?: string
}

/**
 * Applications to bind a card. The key consists of the user id and `owner_type` (1: his own card, 2: his company's),
 * for example "5101 1".
 */
const applications = () => new Map<string, Application>()

/** Routes for the former partner bank, which reviewed an application before it bound a card. */
export function formerBankRoutes(app: Hono, world: World): void {
  const all = () => world.data(applications)
  const key = ({ user }: Person, owner_type: unknown) => `${user.id} ${owner_type}`

  app.get('/identify/get/smsCode', (c) => {
    const phone = c.req.query('phone') ?? ''
    if (!/^1\d{10}$/.test(phone)) return refuseWith(c, '手机号格式不正确')
    world.sendCode(phone, 'card')
    return ok(c)
  })
  app.get('/bind/bank/processing/:owner', (c) =>
    withSignedIn(c, world, (person) => ok(c, all().get(key(person, c.req.param('owner'))))),
  )
  app.post('/bind/bank/apply', async (c) => {
    const { owner_type, mobile, sms_code, acct_no, bank_branch_code } = await requestFieldsOf(c)
    return withSignedIn(c, world, (person) => {
      if (!world.codeFits(String(mobile), 'card', sms_code)) return refuseWith(c, '短信验证码错误')
      if (!bank_branch_code) return refuseWith(c, '请选择开户行')
      const application: Application = { id: world.newId(), acct_status: 2 }
      all().set(key(person, owner_type), application)
      world.after(20_000, () => {
        const wrong = String(acct_no).endsWith('0')
        Object.assign(application, wrong ? { acct_status: -1, failure_msg: '账号与户名不符' } : { acct_status: 4 })
      })
      return ok(c)
    })
  })

  app.post('/elec/reset/smscode/:id', (c) =>
    withSignedIn(c, world, ({ user }) => {
      if (!user.uphone) return refuseWith(c, '请先绑定手机号')
      world.sendCode(user.uphone, 'elec')
      return ok(c)
    }),
  )
  app.post('/elec/reset/psw', async (c) => {
    const { sms_code, password } = await requestFieldsOf(c)
    return withSignedIn(c, world, ({ user }) => {
      if (!world.codeFits(String(user.uphone), 'elec', sms_code)) return refuseWith(c, '短信验证码错误')
      return /^\d{6}$/.test(String(password)) ? ok(c) : refuseWith(c, '密码需为6位数字')
    })
  })
  app.get('/identify/user', (c) =>
    withSignedIn(c, world, ({ user, company }) =>
      ok(c, company ? { name: user.uname, id_cus: `CUS${user.id}` } : undefined),
    ),
  )
}
