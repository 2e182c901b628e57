import type { Hono } from 'hono'
import type { TransferApplication } from '../../src/certification/api'
import { ok, type Person, refuseWith, requestFieldsOf, withSignedIn, type World } from '../world/world'
import { makeAdministrator, payInitialFunds, saveCompany, tellReviewed } from './bank_certification'

const REVIEW = 8_000
const DAY = 86_400_000
const TRIES = 3

interface Kept extends TransferApplication {
  /** Amount of the test transfer to the company's account, in yuan. */
  amount?: string
  left?: number
}
/** Applications for the older certification, keyed by the user id of the applicant. */
export const applications = () => new Map<number, Kept>()

/**
 * Adds the routes for the older certification: after a review, the platform transfers a small amount to the company's
 * bank account, and the user must enter this amount.
 */
export function olderCertificationRoutes(app: Hono, world: World): void {
  /** Returns the user's application. Marks it as expired if its deadline has passed. */
  const applicationOf = ({ user }: Person): Kept | undefined => {
    const application = world.data(applications).get(user.id)
    const late =
      application && [1, 3].includes(application.identify_state) && application.at_ltm_expired! <= world.now()
    if (late) application.identify_state = -2
    return application
  }

  app.get('/cert/state', (c) => {
    const person = world.personOf(c)
    const company = person?.company
    return c.json({ res: 's', company, cert: person && !company ? applicationOf(person) : undefined })
  })
  app.get('/cert/check/company/:name', (c) =>
    withSignedIn(c, world, ({ company }) => {
      const taken = [...world.companies.values()].some(
        (other) => other !== company && other.company_name === c.req.param('name'),
      )
      return ok(c, undefined, { is_exist: taken })
    }),
  )

  /** Saves the fields in the user's open application, or in a new one. Returns the application or an error text. */
  const saveApplication = (person: Person, fields: Record<string, unknown>): Kept | string => {
    const known = applicationOf(person)
    if (person.company) return '贵司已通过实名认证'
    if (known?.identify_state === -3) return '账户已被冻结，无法进行实名认证'
    if (known && [2, 3].includes(known.identify_state)) return '认证申请正在处理中，请勿重复提交'
    const isSame = known && known.identify_state !== -2 && fields.id === known.id
    const id = isSame ? known.id : world.newId()
    const application = { ...fields, id, identify_state: 1, at_ltm_expired: world.now() + 7 * DAY } as Kept
    world.data(applications).set(person.user.id, application)
    return application
  }
  app.post('/cert/draft', async (c) => {
    const fields = await requestFieldsOf(c)
    return withSignedIn(c, world, (person) => {
      const kept = saveApplication(person, fields)
      return typeof kept === 'string'
        ? refuseWith(c, kept)
        : ok(c, { id: kept.id, at_ltm_expired: kept.at_ltm_expired })
    })
  })
  app.post('/cert/apply', async (c) => {
    const fields = await requestFieldsOf(c)
    return withSignedIn(c, world, (person) => {
      const kept = saveApplication(person, fields)
      if (typeof kept === 'string') return refuseWith(c, kept)
      kept.identify_state = 2
      world.after(REVIEW, () => {
        const refused = kept.company_name!.includes('退回')
        if (refused) refuse(kept)
        else sendTestTransfer(world, kept)
        tellReviewed(world, person, !refused)
      })
      return ok(c)
    })
  })

  app.post('/cert/config/money', async (c) => {
    const { id, money_to_verify } = await requestFieldsOf(c)
    return withSignedIn(c, world, (person) => {
      const kept = applicationOf(person)
      if (!kept || kept.id !== id || kept.identify_state !== 3) return refuseWith(c, '没有等待验证的认证申请')
      if (Number(money_to_verify) === Number(kept.amount)) {
        kept.identify_state = 4
        certify(world, person, kept)
        payInitialFunds(world, person)
      } else if (!(kept.left = (kept.left ?? TRIES) - 1)) kept.identify_state = -3
      return ok(c, { identify_state: kept.identify_state, at_ltm_commit: kept.at_ltm_commit })
    })
  })
}

export function refuse(application: Kept): void {
  application.identify_state = -1
  application.refuse_details =
    '<p>公司名称与<b>开户许可证</b>不一致，请核对后<a href="https://kalvo.example/help">重新填写</a>。</p>'
}

/** Sends the test transfer after a successful review. The user has two days to enter its amount. */
export function sendTestTransfer(world: World, application: Kept): void {
  const at = world.now()
  const amount = (0.11 + (application.id % 80) / 100).toFixed(2)
  world.sendCode(String(application.bank_card_id), 'amount', amount)
  Object.assign(application, { identify_state: 3, at_ltm_commit: at, at_ltm_expired: at + 2 * DAY, amount })
}

export function certify(world: World, person: Person, { id, company_name }: Kept): void {
  saveCompany(world, person, { company_name: company_name!, org_type: 1, mch_id: `MCH${id}` })
  makeAdministrator(person)
}
