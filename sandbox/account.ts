import type { Context, Hono } from 'hono'
import { settings } from '../src/settings'
import { fieldsOf, no, ok, type Person, type World } from './world'

/** Failed sign-ins and the picture to read, counted by the caller's address: these requests carry no session. */
const attempts = () => new Map<string, { failed: number; captcha: string }>()

export function account(app: Hono, world: World): void {
  const from = (c: Context) => {
    const address = c.req.header('x-forwarded-for') ?? 'here'
    const known = world.part(attempts).get(address) ?? { failed: 0, captcha: '' }
    world.part(attempts).set(address, known)
    return known
  }
  const byPhone = (phone: unknown) => world.people.find(({ user }) => user.uphone && user.uphone === phone)
  const enter = (c: Context, person: Person) => {
    from(c).failed = 0
    const { session, userkey } = world.signIn(person)
    return ok(c, session, { msg: userkey })
  }
  const refuse = (c: Context, msg: string) => {
    from(c).failed++
    return no(c, msg)
  }

  app.get('/get/user', (c) => {
    const person = world.who(c)
    return c.json(person ? { res: 's', user: person.user, id_company: person.company?.company_id ?? 0 } : { res: 's' })
  })
  app.get('/get/roles', (c) => c.json({ res: 's', roles: world.who(c)?.roles ?? null }))
  app.get('/user/uk/login', (c) => {
    const key = c.req.header('userkey')
    const person = world.people.find(({ user }) => `key-${user.id}` === key)
    return person ? enter(c, person) : no(c, '请重新登录')
  })

  app.get('/user/get/error/times', (c) => ok(c, from(c).failed))
  app.get('/captcha/code', (c) => {
    const known = from(c)
    known.captcha = String(1_000 + ((world.id() * 37) % 9_000))
    return c.body(captcha(known.captcha), 200, { 'content-type': 'image/svg+xml' })
  })
  app.post('/user/login', async (c) => {
    const { account, password, valid_code } = await fieldsOf(c)
    const known = from(c)
    if (known.failed > 0 && valid_code !== known.captcha) return refuse(c, '验证码错误')
    const person = world.people.find(({ user }) => [user.uphone, user.uemail].includes(String(account)))
    return person && person.password === password ? enter(c, person) : refuse(c, '账号或密码错误')
  })

  app.get('/user/mobile/exist/:phone', (c) => ok(c, byPhone(c.req.param('phone')) ? '1' : '0'))
  app.post('/user/send/sms/codes', async (c) => {
    const { phone, type } = await fieldsOf(c)
    if (!/^1[3-9]\d{9}$/.test(String(phone))) return no(c, '手机号格式不正确')
    world.sendCode(String(phone), String(type))
    return ok(c, undefined, { time: 60 })
  })
  app.post('/user/login/smscode', async (c) => {
    const { account, valid_code } = await fieldsOf(c)
    const person = byPhone(account)
    return person && world.codeFits(String(account), 'login', valid_code) ? enter(c, person) : refuse(c, '验证码错误')
  })

  app.get('/get/biztime', (c) => c.json(world.now()))
  app.post('/user/wechat/app/login', async (c) => {
    const { appid } = await fieldsOf(c)
    const age = world.now() - (Number(appid) + settings.wechatProof)
    return age >= 0 && age < 60_000 ? enter(c, world.person('buyer')) : no(c, '微信登录已过期，请重试')
  })

  app.get('/getui/get', (c) => ok(c, { cid: '' }))
  app.post('/getui/add/update', (c) => ok(c))
}

/** Digits that a person reads and a simple program does not. */
function captcha(code: string): string {
  const digits = [...code].map(
    (digit, n) =>
      `<text transform="translate(${10 + n * 19} ${26 + (n % 2) * 2}) rotate(${n % 2 ? 10 : -9})">${digit}</text>`,
  )
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 90 36"><rect width="90" height="36" fill="#e4e9f0"/>
<path d="M0 26C20 4 36 34 56 14s24 4 34-6M0 8c24 12 44 18 90 18" fill="none" stroke="#9aa6b8" stroke-width="1.2"/>
<g font-family="Georgia, serif" font-size="23" font-weight="700" fill="#3f4b60">${digits.join('')}</g></svg>`
}
