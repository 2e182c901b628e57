import type { Context, Hono } from 'hono'
import { matchesRule } from '../../src/common/field_rules'
import { settings } from '../../src/settings'
import { ok, type Person, refuseWith, requestFieldsOf, withSignedIn, type World } from '../world/world'

/** Number of failed sign-ins and the current captcha, keyed by IP address because these requests have no session. */
const attempts = () => new Map<string, { failed: number; captcha: string }>()
/**
 * Users who forgot their password and have entered the code from their e-mail. Keyed by a token that lets the user set
 * a new password once.
 */
const resets = () => new Map<string, Person>()
/**
 * Changes that users may make once, because they have just entered an SMS code. "5101 email": the user with the id 5101
 * may replace his e-mail address.
 */
const verified = () => new Set<string>()

function caller(c: Context, world: World) {
  const address = c.req.header('x-forwarded-for') ?? 'here'
  const known = world.data(attempts).get(address) ?? { failed: 0, captcha: '' }
  world.data(attempts).set(address, known)
  return known
}

const byPhone = (world: World, phone: unknown) =>
  world.people.find(({ user }) => user.uphone && user.uphone === String(phone))
const byMail = (world: World, address: unknown) =>
  world.people.find(({ user }) => user.uemail && user.uemail === String(address))

export function accountRoutes(app: Hono, world: World): void {
  signIn(app, world)
  codes(app, world)
  passwords(app, world)
  binding(app, world)
}

function signIn(app: Hono, world: World): void {
  const enter = (c: Context, person: Person) => {
    caller(c, world).failed = 0
    const { session, userkey } = world.signIn(person)
    return ok(c, session, { msg: userkey })
  }
  const refuse = (c: Context, msg: string) => {
    caller(c, world).failed++
    return refuseWith(c, msg)
  }

  app.get('/get/user', (c) => {
    const person = world.personOf(c)
    return c.json(person ? { res: 's', user: person.user, id_company: person.company?.company_id ?? 0 } : { res: 's' })
  })
  app.get('/get/roles', (c) => c.json({ res: 's', roles: world.personOf(c)?.roles ?? null }))
  app.get('/user/uk/login', (c) => {
    const key = c.req.header('userkey')
    const person = world.people.find(({ user }) => `key-${user.id}` === key)
    return person ? enter(c, person) : refuseWith(c, '请重新登录')
  })
  app.on(['GET', 'POST'], '/user/logout', (c) => {
    world.signOut(c)
    return ok(c)
  })

  app.get('/user/get/error/times', (c) => ok(c, caller(c, world).failed))
  app.get('/captcha/code', (c) => {
    const known = caller(c, world)
    known.captcha = String(1_000 + ((world.newId() * 37) % 9_000))
    return c.body(captcha(known.captcha), 200, { 'content-type': 'image/svg+xml' })
  })
  app.post('/user/login', async (c) => {
    const { account, password, valid_code } = await requestFieldsOf(c)
    const known = caller(c, world)
    if (known.failed > 0 && valid_code !== known.captcha) return refuse(c, '验证码错误')
    const person = byPhone(world, account) ?? byMail(world, account)
    return person?.password && person.password === password ? enter(c, person) : refuse(c, '账号或密码错误')
  })

  app.post('/user/login/smscode', async (c) => {
    const { account, valid_code } = await requestFieldsOf(c)
    const person = byPhone(world, account)
    return person && world.codeFits(String(account), 'login', valid_code) ? enter(c, person) : refuse(c, '验证码错误')
  })

  app.get('/get/biztime', (c) => c.json(world.now()))
  app.post('/user/wechat/app/login', async (c) => {
    const { unionid, appid, nickname } = await requestFieldsOf(c)
    const age = world.now() - (Number(appid) + settings.wechatProof)
    if (age < 0 || age > 60_000) return refuseWith(c, '微信登录已过期，请重试')
    if (!unionid) return refuseWith(c, '微信授权失败')
    const known = world.people.find((person) => person.unionid === unionid)
    return enter(c, known ?? Object.assign(world.register('', '', String(nickname)), { unionid }))
  })

  app.get('/getui/get', (c) => ok(c, { cid: '' }))
  app.post('/getui/add/update', (c) => ok(c))
}

function codes(app: Hono, world: World): void {
  app.get('/user/mobile/exist/:phone', (c) => ok(c, byPhone(world, c.req.param('phone')) ? '1' : '0'))

  /** Sends a verification code by SMS to the phone number in the request, for example to register or to sign in. */
  app.post('/user/send/sms/codes', async (c) => {
    const { phone, type } = await requestFieldsOf(c)
    const kind = String(type)
    if (!matchesRule('phone', String(phone))) return refuseWith(c, '手机号格式不正确')
    if (!['login', 'reg', 'psw', 'phone', 'invite'].includes(kind)) return refuseWith(c, '验证码类型错误')
    const known = byPhone(world, phone)
    if (known && kind === 'reg') return refuseWith(c, '该手机号已注册')
    if (!known && ['login', 'psw'].includes(kind)) return refuseWith(c, '该手机号未注册')
    world.sendCode(String(phone), kind)
    return ok(c, undefined, { time: 60 })
  })

  /** Sends a verification code by SMS to the phone number of the signed-in user, for example before he replaces it. */
  app.post('/user/send/reset/sms', async (c) => {
    const kind = String((await requestFieldsOf(c)).type)
    return withSignedIn(c, world, ({ user }) => {
      if (!['pay', 'phone', 'email', 'removeuser'].includes(kind)) return refuseWith(c, '验证码类型错误')
      if (!user.uphone) return refuseWith(c, '请先绑定手机号')
      world.sendCode(user.uphone, kind)
      return ok(c, undefined, { time: 60 })
    })
  })
}

/** Checks a new password and its repetition (`password1`). Returns an error text, or "" if both are fine. */
const passwordError = ({ password, password1 }: Record<string, unknown>): string =>
  !matchesRule('password', String(password)) ? '密码格式错误' : password === password1 ? '' : '两次输入的密码不一致'

function passwords(app: Hono, world: World): void {
  app.post('/user/register', async (c) => {
    const fields = await requestFieldsOf(c)
    const phone = String(fields.mobile)
    if (byPhone(world, phone)) return refuseWith(c, '该手机号已注册')
    if (!world.codeFits(phone, 'reg', fields.sms_code)) return refuseWith(c, '短信验证码错误')
    if (passwordError(fields)) return refuseWith(c, passwordError(fields))
    world.register(phone, String(fields.password))
    caller(c, world).failed = 0 // so that the new user can sign in without a captcha
    return ok(c)
  })

  app.post('/user/reset/psw/valid/mobile', async (c) => {
    const fields = await requestFieldsOf(c)
    const person = byPhone(world, fields.mobile)
    if (!person || !world.codeFits(String(fields.mobile), 'psw', fields.sms_code))
      return refuseWith(c, '短信验证码错误')
    if (passwordError(fields)) return refuseWith(c, passwordError(fields))
    person.password = String(fields.password)
    return ok(c)
  })

  app.get('/user/reset/psw/send/:address/index', (c) => {
    const address = c.req.param('address')
    if (!byMail(world, address)) return refuseWith(c, '请输入正确的手机号或邮箱!')
    world.sendCode(address, 'psw')
    return ok(c)
  })
  app.post('/user/reset/psw/email/valid', async (c) => {
    const { email, validCode } = await requestFieldsOf(c)
    const person = byMail(world, email)
    if (!person || !world.codeFits(String(email), 'psw', validCode)) return refuseWith(c, '邮箱验证码错误')
    const uid = crypto.randomUUID()
    world.data(resets).set(uid, person)
    return ok(c, undefined, { uid })
  })
  app.post('/user/reset/psw', async (c) => {
    const fields = await requestFieldsOf(c)
    const uid = String(fields.uid_str)
    const person = world.data(resets).get(uid)
    if (!person) return refuseWith(c, '验证已失效，请重新获取验证码')
    if (passwordError(fields)) return refuseWith(c, passwordError(fields))
    world.data(resets).delete(uid)
    person.password = String(fields.password)
    return ok(c)
  })

  app.get('/user/reset/psw/security/get/question', (c) => {
    const account = c.req.query('account')
    return byPhone(world, account) || byMail(world, account) ? ok(c) : refuseWith(c, '账号不存在')
  })

  app.post('/member/update/psw', async (c) => {
    const fields = await requestFieldsOf(c)
    return withSignedIn(c, world, (person) => {
      if (passwordError(fields)) return refuseWith(c, passwordError(fields))
      person.password = String(fields.password)
      return ok(c)
    })
  })

  app.post('/member/paysetup', async (c) => {
    const { sms_code, pay_password } = await requestFieldsOf(c)
    return withSignedIn(c, world, (person) => {
      if (!world.codeFits(String(person.user.uphone), 'pay', sms_code)) return refuseWith(c, '短信验证码错误')
      if (!/^\d{6}$/.test(String(pay_password))) return refuseWith(c, '支付密码为6位数字')
      person.pay_password = String(pay_password)
      return ok(c)
    })
  })
}

function binding(app: Hono, world: World): void {
  app.post('/user/valid/reset/sms', (c) =>
    withSignedIn(c, world, ({ user }) => {
      const { type = '', code } = c.req.query()
      if (!world.codeFits(String(user.uphone), type, code)) return refuseWith(c, '短信验证码错误')
      world.data(verified).add(`${user.id} ${type}`)
      return ok(c)
    }),
  )
  /**
   * Returns whether the user may set this phone number or e-mail address. The first one is always allowed. To replace
   * it, he must have entered an SMS code, which counts for one change.
   */
  const mayChange = ({ user }: Person, kind: 'phone' | 'email') =>
    !user[`u${kind}`] || world.data(verified).delete(`${user.id} ${kind}`)

  app.on('POST', ['/member/bind/phone', '/member/bindedit/phone'], async (c) => {
    const { mobile, sms_code } = await requestFieldsOf(c)
    return withSignedIn(c, world, (person) => {
      if (byPhone(world, mobile)) return refuseWith(c, '该手机号已注册')
      if (!world.codeFits(String(mobile), 'phone', sms_code)) return refuseWith(c, '短信验证码错误')
      if (!mayChange(person, 'phone')) return refuseWith(c, '请先验证原手机号')
      person.user.uphone = String(mobile)
      return ok(c)
    })
  })

  /**
   * Merges the signed-in account into the account that has this phone number. The user stays signed in, now to that
   * account.
   */
  app.post('/member/combine/user', async (c) => {
    const { mobile, sms_code } = await requestFieldsOf(c)
    return withSignedIn(c, world, (person) => {
      if (!world.codeFits(String(mobile), 'phone', sms_code)) return refuseWith(c, '短信验证码错误')
      if (person.user.uphone) return ok(c, { uphone: person.user.uphone })
      const into = byPhone(world, mobile)
      if (!into) return refuseWith(c, '该手机号未注册')
      for (const [session, who] of world.sessions) if (who === person) world.sessions.set(session, into)
      into.unionid ??= person.unionid
      world.remove(person)
      return ok(c, { uphone: into.user.uphone })
    })
  })

  app.get('/member/send/:address/index', (c) =>
    withSignedIn(c, world, () => {
      const address = c.req.param('address')
      if (byMail(world, address)) return refuseWith(c, '该邮箱已被绑定')
      world.sendCode(address, 'email')
      return ok(c)
    }),
  )
  app.on('POST', ['/member/bindedit/email', '/member/reset/email'], async (c) => {
    const { email, validCode } = await requestFieldsOf(c)
    return withSignedIn(c, world, (person) => {
      if (byMail(world, email)) return refuseWith(c, '该邮箱已被绑定')
      if (!world.codeFits(String(email), 'email', validCode)) return refuseWith(c, '邮箱验证码错误')
      if (!mayChange(person, 'email')) return refuseWith(c, '请先验证手机号')
      person.user.uemail = String(email)
      return ok(c)
    })
  })
}

/** Returns a captcha: an SVG picture that shows this code. */
function captcha(code: string): string {
  const digits = [...code].map(
    (digit, n) =>
      `<text transform="translate(${10 + n * 19} ${26 + (n % 2) * 2}) rotate(${n % 2 ? 10 : -9})">${digit}</text>`,
  )
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 90 36"><rect width="90" height="36" fill="#e4e9f0"/>
<path d="M0 26C20 4 36 34 56 14s24 4 34-6M0 8c24 12 44 18 90 18" fill="none" stroke="#9aa6b8" stroke-width="1.2"/>
<g font-family="Georgia, serif" font-size="23" font-weight="700" fill="#3f4b60">${digits.join('')}</g></svg>`
}
