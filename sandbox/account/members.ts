import type { Hono } from 'hono'
import { isOpen, sideOf, trades } from '../world/orders'
import { holderOf, purseOf } from '../world/purses'
import { type Company, ok, type Person, refuseWith, requestFieldsOf, type World } from '../world/world'

const PERMISSIONS = [
  { role_id: 3, role_name_zh: '买家权限' },
  { role_id: 6, role_name_zh: '卖家权限' },
  { role_id: 11, role_name_zh: '财务权限' },
]
/** Permissions that administrators have given to members: ids from `PERMISSIONS`, keyed by the `uid` of the member. */
const granted = () => new Map<string | undefined, number[]>([['K5104', [3]]])
/** Users who were invited to a company and haven't joined yet. */
const invited = () => new Map<Person, Company>()

const MANAGER = 2
const managing = ({ roles }: Person) => (roles.includes(MANAGER) ? 1 : 0)

/**
 * Adds the routes for the members of a company: list, invitations, permissions and removal. Also adds those for
 * changing a user name and closing an account.
 */
export function memberRoutes(app: Hono, world: World): void {
  const staffOf = (company: Company | undefined) => world.people.filter((person) => person.company === company)
  const membersOf = (company: Company) => [
    ...staffOf(company),
    ...world.people.filter((person) => world.data(invited).get(person) === company),
  ]
  /**
   * Returns the member with this `uid` if the caller administers the member's company. Administrators can't change or
   * remove themselves, so their own `uid` returns undefined.
   */
  const memberFor = (caller: Person | undefined, uid: unknown) =>
    caller?.company && managing(caller)
      ? membersOf(caller.company).find((member) => member !== caller && member.user.uid === String(uid))
      : undefined

  app.get('/get/company', (c) => {
    const person = world.personOf(c)
    if (!person?.company) return c.json({ res: 's' })
    const holder = staffOf(person.company).find(managing)
    return c.json({ res: 's', company: { ...person.company, uid: holder?.user.uid, is_manager: managing(person) } })
  })

  app.get('/member/list', (c) => {
    const person = world.personOf(c)
    if (!person?.company) return c.json({ response_status: 'NO_ROLE', message: '请先完成企业实名认证' })
    const list = membersOf(person.company).map((member) => ({
      uid: member.user.uid,
      uname: member.user.uname,
      is_manager: managing(member),
      user_status: member.company ? 1 : 0,
      ids_permission: world.data(granted).get(member.user.uid) ?? [],
    }))
    return c.json({ res: 's', uid: person.user.uid, members: list })
  })
  app.get('/manager/all/roles', (c) => c.json({ res: 's', roles: PERMISSIONS }))

  app.post('/manager/add/member', async (c) => {
    const caller = world.personOf(c)
    const company = caller?.company
    if (!company || !managing(caller)) return refuseWith(c, '只有企业管理员可以邀请成员')
    const { account, init_psw, uname, ids_permission } = await requestFieldsOf(c)
    const phone = String(account)
    const known = world.people.find(({ user }) => user.uphone === phone)
    if (!known && !(init_psw && uname)) return refuseWith(c, '该手机号尚未注册，请填写成员名称和密码')
    if (!world.codeFits(phone, 'invite', c.req.query('smsCode'))) return refuseWith(c, '短信验证码错误')
    if (known && (known.company || world.data(invited).has(known))) return refuseWith(c, '该用户已加入企业')
    const person = known ?? world.register(phone, String(init_psw), String(uname))
    world.data(granted).set(person.user.uid, ids_permission as number[])
    world.data(invited).set(person, company)
    world.after(15_000, () => {
      if (!world.data(invited).delete(person)) return
      Object.assign(person, { company, roles: caller.roles.filter((role) => role !== MANAGER) })
      person.user.is_identify = caller.user.is_identify
    })
    return ok(c)
  })
  app.post('/manager/edit/member', async (c) => {
    const { uid, ids_permission } = await requestFieldsOf(c)
    const member = memberFor(world.personOf(c), uid)
    if (!member) return refuseWith(c, '没有权限修改该成员')
    world.data(granted).set(member.user.uid, ids_permission as number[])
    return ok(c)
  })
  app.post('/manager/del/member', async (c) => {
    const member = memberFor(world.personOf(c), await c.req.text())
    if (!member) return refuseWith(c, '没有权限移除该成员')
    world.data(invited).delete(member)
    Object.assign(member, { company: undefined, roles: [] })
    member.user.is_identify = 0
    return ok(c)
  })

  app.post('/member/update/name', async (c) => {
    const person = world.personOf(c)
    if (!person) return refuseWith(c, '请先登录')
    const uname = String((await requestFieldsOf(c)).uname).trim()
    if (!uname) return refuseWith(c, '会员名不能为空')
    if (world.people.some(({ user }) => user !== person.user && user.uname === uname))
      return refuseWith(c, '该会员名已被使用')
    person.user.uname = uname
    return ok(c, uname)
  })

  app.get('/user/remove/user/send/email', (c) => {
    const { uemail } = world.personOf(c)?.user ?? {}
    if (!uemail) return refuseWith(c, '尚未绑定邮箱')
    world.sendCode(uemail, 'removeuser')
    return ok(c, undefined, { time: 60 })
  })
  app.post('/user/remove', async (c) => {
    const person = world.personOf(c)
    if (!person) return refuseWith(c, '请先登录')
    const { smsCode } = await requestFieldsOf(c)
    const { uphone, uemail } = person.user
    if (!world.codeFits(String(uphone || uemail), 'removeuser', smsCode)) return refuseWith(c, '验证码错误')
    const { account, coins } = purseOf(world, holderOf(person))
    const trading = world.data(trades).some((trade) => sideOf(trade, person) && isOpen(trade))
    if (trading) return refuseWith(c, '您还有未完成的订单，暂不能注销')
    if (account && account.balance + account.deposit + account.frozenAmount + coins.money > 0)
      return refuseWith(c, '账户余额需要全部提现后方可注销')
    const closedCompany = managing(person) ? person.company : undefined
    for (const leaving of closedCompany ? staffOf(closedCompany) : [person]) world.remove(leaving)
    if (closedCompany) world.companies.delete(closedCompany.company_id)
    return ok(c)
  })
}
