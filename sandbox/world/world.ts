import type { Context } from 'hono'
import type { PushMessage } from '../../src/platform/push'
import type { ApiResponse } from '../../src/shell/server'
import type { User } from '../../src/shell/store'
import { SELLERS } from './sellers'

export interface Company {
  company_id: number
  company_name: string
  /** 0 none, 1 enterprise, 2 individual business. */
  org_type: 0 | 1 | 2
  /** 1 e-account opened, 2 certification completed. Who was certified the older way has none. */
  sign_status?: 0 | 1 | 2
  mch_id?: string
  id_bank_member?: string
  company_address?: string
}

export interface Person {
  /** The name under which the app opens as this person: `/?as=buyer`. */
  as?: string
  /** What he is good for when something is to be tried. */
  good?: string
  user: User & { id: number }
  password: string
  /** Six digits; none until the person has set one. */
  pay_password?: string
  /** By which WeChat knows him, once he has signed in that way. */
  unionid?: string
  company?: Company
  roles: number[]
}

/** A code that was sent to a telephone or a mailbox. */
export interface SentCode {
  to: string
  type: string
  code: string
  at: number
}

const company = (company_id: number, company_name: string, more: Partial<Company> = {}): Company => ({
  company_id,
  company_name,
  org_type: 1,
  sign_status: 2,
  mch_id: `MCH${company_id}`,
  id_bank_member: `BM${company_id}`,
  ...more,
})

/** An open WebSocket. */
interface Line {
  send(text: string): void
  /** It breaks, as on a train. */
  terminate(): void
}

/** The people who can be signed in as. Ids are never 0 or 1, which some screens take for "no company". */
function seedPeople(): Person[] {
  const haitu = company(2101, '深圳市海图智能设备有限公司')
  const landuo = company(2102, '深圳市澜朵微电子有限公司')
  const mingfan = company(2103, '东莞市鸣帆电子科技有限公司')
  const chengli = company(2114, '厦门澄狸半导体有限公司')
  const person = (
    id: number,
    uname: string,
    uphone: string,
    rest: Omit<Person, 'user' | 'password' | 'pay_password'>,
  ): Person => ({
    // Members of certified companies, in either coding.
    user: {
      id,
      uid: `K${id}`,
      uname,
      uphone,
      uemail: `${rest.as ?? `u${id}`}@kalvo.test`,
      is_identify: id % 2 ? 2 : 5,
    },
    password: 'kalvo2026',
    pay_password: '246810',
    ...rest,
  })
  const without = (id: number, uname: string, uphone: string, rest: Pick<Person, 'as' | 'good'>): Person => ({
    user: { id, uid: `K${id}`, uname, uphone, uemail: '', is_identify: 0 },
    password: 'kalvo2026',
    roles: [],
    ...rest,
  })
  return [
    person(5101, '林晓航', '13800007704', {
      as: 'buyer',
      good: '采购：询价、下单、收货',
      company: haitu,
      roles: [1],
    }),
    person(5102, '陈澜', '13900002218', {
      as: 'seller',
      good: '卖家：金牌旗舰店，有现货库存，开通了拓客',
      company: landuo,
      roles: [1, 2, 9, 10],
    }),
    person(5103, '周启明', '13700003356', {
      as: 'admin',
      good: '企业管理员：查看、邀请、移除成员',
      company: haitu,
      roles: [1, 2],
    }),
    person(5104, '许诺', '13600004412', { company: haitu, roles: [1] }),
    person(5105, '何嘉', '13500005527', { company: haitu, roles: [1] }),
    {
      as: 'newcomer',
      good: '刚注册：没有公司，也没有实名',
      user: { id: 5106, uid: 'K5106', uname: '', uphone: '17600006638', uemail: '', is_identify: 0 },
      password: 'kalvo2026',
      roles: [],
    },
    person(5107, '沈一鸣', '15900007749', {
      as: 'leaver',
      good: '余额已提清的企业管理员：可以注销账户',
      company: mingfan,
      roles: [1, 2],
    }),
    person(5108, '方琪', '15800008850', { company: mingfan, roles: [1] }),
    person(5110, '苏澄', '15700009961', {
      as: 'shopkeeper',
      good: '卖家：旗舰店，保证金不足，报不了价；开通了拓客，没有Kalvo币',
      company: chengli,
      roles: [1, 2, 9, 10],
    }),
    person(5115, '程溪', '15200005515', {
      as: 'colleague',
      good: '成员：开通了拓客；公司没有Kalvo币，自己还有一些，要先合并',
      company: chengli,
      roles: [1, 10],
    }),
    person(5117, '黎衡', '15100006617', { company: landuo, roles: [1, 10] }),
    person(5118, '温予', '15100007718', { company: landuo, roles: [1, 10] }),
    person(5111, '吴桐', '15600001172', {
      as: 'trader',
      good: '个体工商户：绑了私账卡，可以充值，有一年的流水',
      company: company(2112, '东莞市衡柚元件商行', { org_type: 2 }),
      roles: [1, 2, 9],
    }),
    without(5112, '江予白', '15500002283', { as: 'binding', good: '没有公司，绑卡到一半：等银行的短信验证码' }),
    without(5113, '夏时雨', '15300003394', { as: 'refused', good: '没有公司，绑卡被银行拒绝' }),
    {
      as: 'wechat',
      good: '只用微信登录过：没有手机和邮箱，可以绑定或合并',
      user: { id: 5109, uid: 'K5109', uname: '微信用户', uphone: '', uemail: '', is_identify: 0 },
      password: '',
      unionid: 'sandbox-union',
      roles: [],
    },
  ]
}

interface Job {
  at: number
  run: () => void
}

/** What a timer can wait for. A longer time would be none at all. */
const LONGEST = 2 ** 31 - 1

/** Everything that the servers know, fresh at every start and after every reset. */
export class World {
  readonly people = seedPeople()
  /** Every company by its id: those of the people, and the sellers whom nobody plays. */
  readonly companies = new Map(
    [
      ...SELLERS.map(({ company_id, company_name, org_type }) => company(company_id, company_name, { org_type })),
      ...this.people.flatMap((person) => person.company ?? []),
    ].map((known) => [known.company_id, known]),
  )
  readonly sessions = new Map<string, Person>()
  readonly codes: SentCode[] = []
  private readonly parts = new Map<unknown, unknown>()
  /** When somebody of a company, or who has none, last asked for anything. */
  private readonly seen = new Map<number, number>()
  private readonly due = new Set<Job>()
  /** Takes a message to the phones of somebody, by his user id. The running servers say how. */
  push: (to: number, message: PushMessage) => void = () => {}
  /** Lets somebody read a code who has neither the telephone nor the account. */
  showCode: (code: SentCode) => void = () => {}
  /** Who listens on which WebSocket path. */
  readonly sockets = new Map<string, Set<Line>>()
  /** How long the bank knows of a payment before its order does, in ms. */
  bankLead = 3_000
  private skew = 0
  private count = 0

  /** What a room keeps here, made when it is first asked for: `world.data(mall)`. */
  data<T>(make: (world: World) => T): T {
    if (!this.parts.has(make)) this.parts.set(make, make(this))
    return this.parts.get(make) as T
  }

  now(): number {
    return Date.now() + this.skew
  }

  /** Moves the servers' clock; what falls due on the way happens. */
  setClock(now: number): void {
    this.skew = now - Date.now()
    this.tick()
    // What is still to come has moved nearer.
    for (const job of this.due) if (job.at - now < 3_600_000) this.wake(job)
  }

  /** Does something after a while on the servers' clock: the part that nobody plays. */
  after(ms: number, run: () => void): void {
    const job = { at: this.now() + ms, run }
    this.due.add(job)
    this.wake(job)
  }

  /** Nothing that was to come happens any more: another world has taken this one's place. */
  end(): void {
    this.due.clear()
    this.push = () => {}
  }

  private wake(job: Job): void {
    const run = () => {
      this.tick()
      if (this.due.has(job)) this.wake(job) // timers can be a moment ahead of the clock
    }
    setTimeout(run, Math.min(job.at - this.now(), LONGEST)).unref()
  }

  private tick(): void {
    for (const job of [...this.due].sort((a, b) => a.at - b.at)) {
      if (job.at > this.now()) continue
      this.due.delete(job)
      job.run()
    }
  }

  /** Says something to everybody who listens on a path. */
  broadcast(path: string, message: object): void {
    for (const line of this.sockets.get(path) ?? []) line.send(JSON.stringify(message))
  }

  /** A new number that no record has yet. */
  newId(): number {
    return 90_000 + ++this.count
  }

  person(as: string): Person {
    const found = this.people.find((person) => person.as === as)
    if (!found) throw new Error(`nobody is called "${as}"`)
    return found
  }

  /** A new account, reached by its telephone. */
  register(uphone: string, password: string, uname = ''): Person {
    const id = this.newId()
    const person = { user: { id, uid: `K${id}`, uname, uphone, uemail: '', is_identify: 0 }, password, roles: [] }
    this.people.push(person)
    return person
  }

  /** An account ends, and its sessions with it. */
  remove(person: Person): void {
    this.people.splice(this.people.indexOf(person), 1)
    for (const [session, who] of this.sessions) if (who === person) this.sessions.delete(session)
  }

  /** Starts a session. The user key names the person for good and can start another one. */
  signIn(person: Person): { session: string; userkey: string } {
    const session = `s${this.newId()}${Math.random().toString(36).slice(2)}`
    this.sessions.set(session, person)
    return { session, userkey: `key-${person.user.id}` }
  }

  /** Who asks, by the session in the cookie line. */
  personOf(c: Context): Person | undefined {
    const person = this.sessions.get(sessionOf(c.req.raw.headers))
    if (person) this.seen.set(person.company?.company_id ?? person.user.id, Date.now())
    return person
  }

  /** Whether somebody is at work there. Of a trade between two, the sandbox plays the side that nobody does. */
  isActive(holder: number): boolean {
    return Date.now() - (this.seen.get(holder) ?? 0) < 5 * 60_000
  }

  /**
   * Does what is somebody's turn once nobody is at work there, as soon as the other side waits for it: who plays alone and
   * leaves for a while finds everything as it was. It is looked at again until it is done, or no longer `open`.
   */
  actWhenInactive(holder: number, other: number, ms: number, open: () => boolean, act: () => unknown): void {
    this.after(ms, () => {
      if (!open()) return
      if (!this.isActive(holder) && this.isActive(other)) act()
      else this.actWhenInactive(holder, other, ms, open, act)
    })
  }

  /** Ends the session that asks; the person's others go on. */
  signOut(c: Context): void {
    this.sessions.delete(sessionOf(c.req.raw.headers))
  }

  /** Without a `secret` one is drawn. That of the type "amount" is what arrives on an account, in yuan. */
  sendCode(
    to: string,
    type: string,
    secret = String(100_000 + ((this.codes.length * 7919 + 4321) % 900_000)),
  ): SentCode {
    const code = { to, type, code: secret, at: this.now() }
    this.codes.unshift(code)
    this.showCode(code)
    return code
  }

  /** Whether this code was the last one sent there for that purpose. */
  codeFits(to: string, type: string, code: unknown): boolean {
    return this.codes.find((sent) => sent.to === to && sent.type === type)?.code === String(code)
  }
}

/** The cookie line, which a browser may only send under another name. */
export const cookieLine = (headers: Headers): string => headers.get('x-session-cookie') ?? headers.get('cookie') ?? ''
const sessionOf = (headers: Headers): string => /zolmek_zolmek=([^;]*)/.exec(cookieLine(headers))?.[1] ?? ''

/** The two kinds of answer; `beside` stands next to `res` where a payload belongs there. */
export const ok = <T>(c: Context, data?: T, beside: object = {}): Response =>
  c.json({ res: 's', msg: '', data, ...beside } satisfies ApiResponse<T>)
export const refuseWith = (c: Context, msg: string): Response => c.json({ res: 'f', msg } satisfies ApiResponse)

/** Goes on with the person who asks; others are refused. */
export function withSignedIn(c: Context, world: World, run: (person: Person) => Response): Response {
  const person = world.personOf(c)
  return person ? run(person) : refuseWith(c, '请先登录')
}

/** The fields of a request, whether they came as JSON or as a form. */
export async function requestFieldsOf(c: Context): Promise<Record<string, unknown>> {
  const type = c.req.header('content-type') ?? ''
  try {
    return type.includes('json') ? await c.req.json() : ((await c.req.parseBody()) as Record<string, unknown>)
  } catch {
    return {}
  }
}
