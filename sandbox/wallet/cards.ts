import type { Hono } from 'hono'
import type { BankCard } from '../../src/common/bank/api'
import type { BankResult } from '../../src/common/bank/result'
import { type Card, holderOf, purseOf } from '../world/purses'
import { ok, type Person, refuseWith, requestFieldsOf, withSignedIn, type World } from '../world/world'

const CODE_VALID = 5 * 60_000
const TRIES = 3

/** What the user must enter to prove that a card is his: an SMS code, or the amount of a test transfer in fen. */
interface Proof {
  code: string
  at: number
  left: number
}
const proofs = () => new Map<Card, Proof>()

const cardOf = (world: World, person: Person, bindingTxSN: unknown) =>
  purseOf(world, holderOf(person)).cards.find((card) => card.bindingTxSN === bindingTxSN)

/** Routes for binding cards, with an SMS code or a test transfer, and for unbinding them. */
export function cardRoutes(app: Hono, world: World): void {
  app.get('/zj/bind/bank/curuser', (c) => {
    const person = world.personOf(c)
    // The response leaves out `limit` and `closed`, because only the card's bank knows them.
    const known = person ? purseOf(world, holderOf(person)).cards : []
    return ok(
      c,
      known.filter(({ status }) => status !== UNBOUND).map(({ limit: _, closed: __, ...card }) => card),
    )
  })
  app.get('/zj/bind/bank/sn/:sn', (c) =>
    withSignedIn(c, world, (person) => ok(c, cardOf(world, person, c.req.param('sn')))),
  )
  app.post('/zj/bind/bank', async (c) => {
    const fields = (await requestFieldsOf(c)) as unknown as BankCard & { operationFlag: number }
    return withSignedIn(c, world, (person) =>
      ok(c, fields.operationFlag === 20 ? unbind(world, person, fields.bindingTxSN) : bind(world, person, fields)),
    )
  })
  app.post('/zj/bind/bank/confir', async (c) => {
    const { txSN, amount, sMSCode } = await requestFieldsOf(c)
    return withSignedIn(c, world, (person) => {
      const card = cardOf(world, person, txSN)
      return card ? ok(c, confirm(world, card, sMSCode ?? amount)) : refuseWith(c, '绑卡记录不存在')
    })
  })
}

const UNBOUND = '50'

function unbind(world: World, person: Person, bindingTxSN: string): BankResult {
  const bound = purseOf(world, holderOf(person)).cards.filter(({ status }) => status === '30')
  const card = bound.find((known) => known.bindingTxSN === bindingTxSN)
  if (!card) return { code: '4001', message: '该银行卡未绑定' }
  if (bound.length === 1) return { code: '4002', message: '请至少保留一张银行卡' }
  card.status = UNBOUND // the card isn't deleted, because statements still show its name
  return { code: '2000', status: '30' }
}

function bind(world: World, person: Person, fields: BankCard): BankResult {
  const { cards: known } = purseOf(world, holderOf(person))
  const { bankAccountName, bankPhoneNumber, bankID, branchName, credentialNumber } = fields
  const bankAccountNumber = String(fields.bankAccountNumber)
  const refuse = (message: string): BankResult => ({ code: '2000', status: '40', message })
  const main = known.find(({ status }) => status === '30')
  const corporate = String(fields.bankAccountType) === '12'
  const owner = main?.bankAccountName ?? (corporate ? person.company?.company_name : undefined)
  if (known.some((card) => card.status === '30' && card.bankAccountNumber === bankAccountNumber))
    return refuse('该银行卡已绑定，请勿重复绑定')
  if (main && String(main.bankAccountType) !== String(fields.bankAccountType))
    return refuse('账户类型与已绑定的卡不一致')
  if (owner && owner !== bankAccountName) return refuse('账户名称与开户人不一致')

  const card: Card = {
    bindingTxSN: `BD${world.newId()}`,
    bankAccountName,
    bankAccountNumber,
    bankAccountType: corporate ? '12' : '11',
    bankCardType: 10,
    bankID,
    branchName,
    bankPhoneNumber,
    credentialNumber,
    bindingWay: corporate ? 20 : 10,
    status: corporate ? '18' : '15',
  }
  // A new card replaces cards whose binding wasn't completed or was refused. It comes first in the list.
  const open = known.filter(({ status }) => !['30', UNBOUND].includes(String(status)))
  for (const old of open) known.splice(known.indexOf(old), 1)
  known.unshift(card)
  sendCardVerification(world, card)
  const { bindingTxSN, bankAccountType, status } = card
  return { code: '2000', status, bindingTxSN, bankAccountType, message: '' }
}

/** Sends the SMS code or the test transfer that verifies a card. Testers can read both at `/sandbox/codes`. */
export function sendCardVerification(world: World, card: Card): void {
  const at = world.now()
  if (card.bindingWay === 10) {
    const { code } = world.sendCode(card.bankPhoneNumber, 'bank')
    world.data(proofs).set(card, { code, at, left: TRIES })
    return
  }
  const fen = 1 + ((Number(card.bankAccountNumber.slice(-3)) * 7) % 98)
  world.sendCode(card.bankAccountNumber, 'amount', (fen / 100).toFixed(2))
  world.data(proofs).set(card, { code: String(fen), at, left: TRIES })
}

function confirm(world: World, card: Card, given: unknown): BankResult {
  const proof = world.data(proofs).get(card)
  const { status } = card
  if (!proof || !['15', '18'].includes(String(status))) return { code: '2000', status, message: '该银行卡无需验证' }
  if (status === '15' && world.now() - proof.at > CODE_VALID)
    return { code: '2000', status, message: '验证码已过期，请重新发送' }
  if (String(given) === proof.code) {
    card.status = '30'
    return { code: '2000', status: '30', bankAccountType: card.bankAccountType, message: '' }
  }
  const availableVeriCount = --proof.left
  const what = status === '15' ? '验证码' : '验证金额'
  if (availableVeriCount) {
    return { code: '2000', status, availableVeriCount, message: `${what}不正确，还可尝试${availableVeriCount}次` }
  }
  card.status = '40'
  return { code: '2000', status: '40', availableVeriCount, message: `${what}错误次数过多，请重新绑定` }
}
