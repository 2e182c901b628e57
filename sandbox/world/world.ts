import type { Context } from 'hono'
import type { PushMessage } from '../../src/platform/push'
import type { ApiResponse } from '../../src/shell/server'
import type { User } from '../../src/shell/store'
import { SELLERS } from './sellers'

export interface Company {
  company_id: number
  company_name: string
  /** Kind of company: 1 enterprise, 2 individual business, 0 neither. */
  org_type: 0 | 1 | 2
  /** 1: the e-account is open. 2: the certification is complete. Undefined if the company was certified in the older way. */
  sign_status?: 0 | 1 | 2
  mch_id?: string
  id_bank_member?: string
  company_address?: string
}

export interface Person {
  /** Short name of a test user. `/?as=buyer` opens the app signed in as the user with the name "buyer". */
  as?: string
  /** Tells testers what they can try as this user. The page `/sandbox` shows it. */
  good?: string
  user: User & { id: number }
  password: string
  /** Six digits. Undefined until the user has set a payment password. */
  pay_password?: string
  /** The user's id at WeChat. Undefined until he has signed in with WeChat. */
  unionid?: string
  company?: Company
  roles: number[]
}

/**
 * A verification code that was sent to a phone or mailbox, or the amount of a test transfer: by typing this amount, the user proves
 * that a bank account belongs to his company.
 */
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

/** The open WebSocket of an app. */
interface Socket {
  send(text: string): void
  /** Ends the connection without notice, as if the network had failed. */
  terminate(): void
}

/** Returns the initial test users and their companies. Company ids must not be 0: the app reads 0 as "no company". */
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
    user: {
      id,
      uid: `K${id}`,
      uname,
      uphone,
      uemail: `${rest.as ?? `u${id}`}@kalvo.test`,
      is_identify: id % 2 ? 2 : 5, // the real servers use both numbers for certified companies
    },
    password: 'kalvo2026',
    pay_password: '246810',
    ...rest,
  })
  const noCompany = (id: number, uname: string, uphone: string, rest: Pick<Person, 'as' | 'good'>): Person => ({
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
    noCompany(5112, '江予白', '15500002283', {
      as: 'binding',
      good: '没有公司，绑卡到一半：等银行的短信验证码',
    }),
    noCompany(5113, '夏时雨', '15300003394', { as: 'refused', good: '没有公司，绑卡被银行拒绝' }),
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

/** Longest delay that `setTimeout` accepts, in ms. With a longer delay, the timer would fire at once. */
const MAX_DELAY = 2 ** 31 - 1

/** All data of the sandbox's servers, and their clock. Each start and each reset creates a new world. */
export class World {
  readonly people = seedPeople()
  /** The companies of the test users and of the simulated sellers, keyed by company id. */
  readonly companies = new Map(
    [
      ...SELLERS.map(({ company_id, company_name, org_type }) => company(company_id, company_name, { org_type })),
      ...this.people.flatMap((person) => person.company ?? []),
    ].map((known) => [known.company_id, known]),
  )
  readonly sessions = new Map<string, Person>()
  readonly codes: SentCode[] = []
  private readonly records = new Map<unknown, unknown>()
  /** Time of the last request from each company, or from each user without a company, keyed by the id of either. */
  private readonly seen = new Map<number, number>()
  private readonly jobs = new Set<Job>()
  /** Sends a push message to a user, by his id. `startSandbox` replaces this function if it sends push messages. */
  push: (to: number, message: PushMessage) => void = () => {}
  /** Called with each code that is sent. `npm start` prints it, because nobody has the test users' phones. */
  showCode: (code: SentCode) => void = () => {}
  /** Open WebSockets, keyed by path. */
  readonly sockets = new Map<string, Set<Socket>>()
  /** Delay between the payment of an order and the change of its state, in ms. Until then, only the bank knows of the payment. */
  bankLead = 3_000
  private skew = 0
  private count = 0

  /** Returns the data that `make` creates, for example `world.data(market)`. `make` runs only on the first call. */
  data<T>(make: (world: World) => T): T {
    if (!this.records.has(make)) this.records.set(make, make(this))
    return this.records.get(make) as T
  }

  now(): number {
    return Date.now() + this.skew
  }

  /** Sets the servers' clock, and runs the jobs that are now due. */
  setClock(now: number): void {
    this.skew = now - Date.now()
    this.runDueJobs()
    // Running timers don't follow the new clock, so jobs due within an hour get new ones. Each timer also runs all other due jobs.
    for (const job of this.jobs) if (job.at - now < 3_600_000) this.startTimer(job)
  }

  /** Runs a function after `ms` milliseconds of the servers' clock, such as a review or the other side's reply. */
  after(ms: number, run: () => void): void {
    const job = { at: this.now() + ms, run }
    this.jobs.add(job)
    this.startTimer(job)
  }

  /** Cancels all jobs and push messages. Called when a reset replaces this world with a new one. */
  end(): void {
    this.jobs.clear()
    this.push = () => {}
  }

  private startTimer(job: Job): void {
    const run = () => {
      this.runDueJobs()
      if (this.jobs.has(job)) this.startTimer(job) // a timer can fire a moment before the clock reaches its time
    }
    setTimeout(run, Math.min(job.at - this.now(), MAX_DELAY)).unref()
  }

  private runDueJobs(): void {
    for (const job of [...this.jobs].sort((a, b) => a.at - b.at)) {
      if (job.at > this.now()) continue
      this.jobs.delete(job)
      job.run()
    }
  }

  /** Sends a message to all WebSockets on a path. */
  broadcast(path: string, message: object): void {
    for (const socket of this.sockets.get(path) ?? []) socket.send(JSON.stringify(message))
  }

  /** Returns an id that no other record has. */
  newId(): number {
    return 90_000 + ++this.count
  }

  person(as: string): Person {
    const found = this.people.find((person) => person.as === as)
    if (!found) throw new Error(`nobody is called "${as}"`)
    return found
  }

  register(uphone: string, password: string, uname = ''): Person {
    const id = this.newId()
    const person = { user: { id, uid: `K${id}`, uname, uphone, uemail: '', is_identify: 0 }, password, roles: [] }
    this.people.push(person)
    return person
  }

  /** Deletes an account and ends its sessions. */
  remove(person: Person): void {
    this.people.splice(this.people.indexOf(person), 1)
    for (const [session, user] of this.sessions) if (user === person) this.sessions.delete(session)
  }

  /** Starts a session. The user key never changes; the app can use it to renew an expired session. */
  signIn(person: Person): { session: string; userkey: string } {
    const session = `s${this.newId()}${Math.random().toString(36).slice(2)}`
    this.sessions.set(session, person)
    return { session, userkey: `key-${person.user.id}` }
  }

  /** Returns the signed-in user who sent a request, and notes that he is active. */
  personOf(c: Context): Person | undefined {
    const person = this.sessions.get(sessionOf(c.req.raw.headers))
    if (person) this.seen.set(person.company?.company_id ?? person.user.id, Date.now())
    return person
  }

  /**
   * Returns whether a company, or a user without a company, has sent a request in the last five minutes. If the buyer or seller of
   * an order is inactive, the sandbox acts on his behalf.
   */
  isActive(holder: number): boolean {
    return Date.now() - (this.seen.get(holder) ?? 0) < 5 * 60_000
  }

  /**
   * Calls `act` on behalf of one side of a trade (`holder`) once this side is inactive and the other side is active. Checks this
   * every `ms` milliseconds, until `act` has run or `open` returns false. If both sides are inactive, nothing happens.
   */
  actWhenInactive(holder: number, other: number, ms: number, open: () => boolean, act: () => unknown): void {
    this.after(ms, () => {
      if (!open()) return
      if (!this.isActive(holder) && this.isActive(other)) act()
      else this.actWhenInactive(holder, other, ms, open, act)
    })
  }

  /** Ends the session that sent the request. The user's other sessions stay open. */
  signOut(c: Context): void {
    this.sessions.delete(sessionOf(c.req.raw.headers))
  }

  /** Sends a verification code, by default a generated one. For the type "amount", `secret` is the amount of a test transfer. */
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

  /** Returns whether `code` is the latest code of this type that was sent to this phone, mailbox or account. */
  codeFits(to: string, type: string, code: unknown): boolean {
    return this.codes.find((sent) => sent.to === to && sent.type === type)?.code === String(code)
  }
}

/** Returns the cookies of a request. Browsers can't set the header `Cookie`, so the app sends them as `X-Session-Cookie`. */
export const cookieLine = (headers: Headers): string => headers.get('x-session-cookie') ?? headers.get('cookie') ?? ''
const sessionOf = (headers: Headers): string => /zolmek_zolmek=([^;]*)/.exec(cookieLine(headers))?.[1] ?? ''

/** Returns a response that reports success. `beside`: fields that the app expects next to `data` instead of inside it. */
export const ok = <T>(c: Context, data?: T, beside: object = {}): Response =>
  c.json({ res: 's', msg: '', data, ...beside } satisfies ApiResponse<T>)
export const refuseWith = (c: Context, msg: string): Response => c.json({ res: 'f', msg } satisfies ApiResponse)

/** Calls `run` with the signed-in user who sent the request. Refuses the request if nobody is signed in. */
export function withSignedIn(c: Context, world: World, run: (person: Person) => Response): Response {
  const person = world.personOf(c)
  return person ? run(person) : refuseWith(c, '请先登录')
}

/** Returns the fields of a request's body, sent as JSON or as a form. Returns an empty object if the body can't be read. */
export async function requestFieldsOf(c: Context): Promise<Record<string, unknown>> {
  const type = c.req.header('content-type') ?? ''
  try {
    return type.includes('json') ? await c.req.json() : ((await c.req.parseBody()) as Record<string, unknown>)
  } catch {
    return {}
  }
}
