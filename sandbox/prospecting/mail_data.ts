import { DAY } from '../world/orders'
import { holderOf } from '../world/purses'
import type { Person, World } from '../world/world'
import { INDUSTRIES } from './industries'
import { addressCountOf, type KeptProspect, lastMails, prospects, prospectsIn } from './prospects'

export interface Letter {
  subject: string
  body: string
}

/** An advertising mail that a user has sent: to contacts of one company, or to many companies (a group mail). */
export interface Mailing extends Letter {
  id_task: number
  uid: string
  ltm_create: number
  many: boolean
  /** Industry by which the recipients of a group mail were chosen; empty if they were chosen otherwise. */
  prod: string
  id_division?: string
  to: Recipient[]
  /** The user has deleted the mail from his list; the statistics still count it. */
  deleted?: true
}

export interface Recipient {
  company: KeptProspect
  mails: number
  /** Time at which the recipient opens the mail; undefined if he never does. */
  opens?: number
}

export interface Template extends Letter {
  id: number
  ltm_create: number
}

const HOUR = 3_600_000
/** Returns the start of the day in China (UTC+8). */
export const midnight = (time: number): number => Math.floor((time + 8 * HOUR) / DAY) * DAY - 8 * HOUR

/** All sent mails, newest first. */
const mailings = (): Mailing[] => []
const templates = () => new Map<number, Template[]>()

export const mailingsOf = (world: World, uid: string | undefined): Mailing[] =>
  world.data(mailings).filter((one) => one.uid === uid)

export function templatesOf(world: World, { user }: Person): Template[] {
  const all = world.data(templates)
  if (!all.has(user.id)) all.set(user.id, [])
  return all.get(user.id)!
}

/** Returns when a company opens a mail: every fourth company after 1 to 2,000 minutes, the others never (undefined). */
const interest = ({ id }: KeptProspect, at: number) =>
  id % 4 === 1 ? at + (1 + ((id * 31) % 2_000)) * 60_000 : undefined

export function addMailing(
  world: World,
  person: Person,
  mail: Omit<Mailing, 'id_task' | 'uid' | 'ltm_create'>,
  ltm_create = world.now(),
): void {
  const to = mail.to.map((one) => ({ ...one, opens: interest(one.company, ltm_create) }))
  world.data(mailings).unshift({ ...mail, to, id_task: world.newId(), uid: person.user.uid!, ltm_create })
  const mailed = lastMails(world, person)
  for (const { company } of to) mailed.set(company.id, ltm_create)
}

const LETTERS: Letter[] = [
  {
    subject: 'STM32F103C8T6 现货，含税5.86元起',
    body: '您好：\n\n我司现有 STM32F103C8T6 原装现货 48000 个，批号 2438+，整盘未拆封，当天可发货。\n\n1000 个起 5.86 元，5000 个起 5.52 元，均含 13% 增值税。可先寄样，支持第三方检测。\n\n欢迎回复需求清单，我们两小时内报价。',
  },
  {
    subject: '电源芯片年底清仓，支持拆盘',
    body: '您好：\n\n以下型号年底清仓，均为原装现货：\n\nAMS1117-3.3　0.32 元\nLM2596S-5.0　1.85 元\nTPS5430DDAR　3.20 元\n\n输入电压<40V 的方案，我们可以协助选型。可拆盘，满 500 元包邮。',
  },
  {
    subject: '一站式BOM配单，两小时报价',
    body: '您好：\n\n<b>把BOM表发给我们</b>，两小时内报价，缺料给出替代型号。\n\n所有物料提供原厂标签照片，支持第三方检测，七天内可退换。',
  },
]

/** Test users who have sent mails: a group mail every `many` days, and a mail to a single company every `one` days. */
const WRITERS = [
  { uid: 'K5102', many: 4, one: 2 },
  { uid: 'K5117', many: 9, one: 3 },
  { uid: 'K5118', many: 15, one: 7 },
  { uid: 'K5110', many: 20, one: 9 },
  { uid: 'K5115', many: 12, one: 5 },
]
/** Sample group mails of the test user "seller" to random companies, keyed by how many days ago they were sent. */
const DRAWN: Record<number, { total: number; id_division?: string }> = {
  12: { total: 100, id_division: '440300' },
  40: { total: 200, id_division: '440000' },
  116: { total: 500 },
}

/** Adds sample templates, and sample mails for the last 180 days. */
export function seedMails(world: World): void {
  const all = [...world.data(prospects).values()].filter(addressCountOf)
  const today = midnight(world.now())
  for (let day = 180; day > 0; day--) {
    for (const [n, { uid, many, one }] of WRITERS.entries()) {
      const writer = world.people.find(({ user }) => user.uid === uid)!
      const at = (hour: number) => today - day * DAY + hour * HOUR + ((day * 17 + n * 7) % 60) * 60_000
      const letter = LETTERS[(day + n) % LETTERS.length]!
      if (day % many === 0) {
        // The "+ 2" selects the lighting industry (照明) for the group mail that the test user "seller" sent four days
        // ago. With this industry, testers see an effect of the option to leave out companies that got a mail in the
        // last seven days.
        const { name: prod } = INDUSTRIES[(day / many + 2 + n) % INDUSTRIES.length]!
        const draw = uid === 'K5102' ? DRAWN[day] : undefined
        const found = prospectsIn(world, draw ? { id_division: draw.id_division } : { prod_1: prod }).filter(
          addressCountOf,
        )
        const chosen = draw ? found.slice(0, draw.total) : found.filter((_, m) => (m + day) % 3)
        const to = chosen.map((company) => ({ company, mails: draw ? 1 : addressCountOf(company) }))
        const { id_division } = draw ?? {}
        addMailing(world, writer, { ...letter, many: true, prod: draw ? '' : prod, id_division, to }, at(10))
      }
      if (day % one === 1) {
        const company = all[(day * 61 + n * 13) % all.length]!
        const to = [{ company, mails: 1 + (day % addressCountOf(company)) }]
        addMailing(world, writer, { ...letter, many: false, prod: '', to }, at(14 + (day % 4)))
      }
    }
  }

  const keep = (as: string, letters: Letter[]) =>
    templatesOf(world, world.person(as)).push(
      ...letters.map((letter, n) => ({ ...letter, id: world.newId(), ltm_create: today - (30 + n) * DAY })),
    )
  keep('seller', LETTERS.slice(0, 2))
  keep('shopkeeper', LETTERS)
}

/**
 * Counts sent mails, for example per day. `by` returns the key (such as the day) under which a mail is counted. A mail
 * to several addresses counts once for each.
 */
export function countMailsBy<Key>(all: Mailing[], by: (mail: Mailing) => Key): [Key, number][] {
  const sums = new Map<Key, number>()
  for (const mail of all) sums.set(by(mail), (sums.get(by(mail)) ?? 0) + mailCountOf(mail))
  return [...sums]
}
export const mailCountOf = ({ to }: Pick<Mailing, 'to'>): number => to.reduce((sum, { mails }) => sum + mails, 0)

/** Returns all users of the person's company. Its administrators see the mail statistics of all of them. */
export const colleaguesOf = (world: World, person: Person): Person[] =>
  world.people.filter((one) => holderOf(one) === holderOf(person))
