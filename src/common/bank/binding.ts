import { reactive, ref, shallowRef } from 'vue'
import { useCountdown, useOnce } from '../../shell/guards'
import { useScreen } from '../../shell/navigation'
import { ask } from '../../shell/over'
import { type Rules, useForm } from '../form'
import { $counter } from '../money'
import { type BankCard, bindCard, type NamedCard, proveCard } from './api'
import { boundOf } from './cards'
import { bankResult, DONE, FAILED, type Outcome } from './result'

/** What the card's kind decides: its name, what the other kind is called, and the certification that follows. */
const KINDS = {
  11: { name: '私账卡', other: '公账卡', leadsTo: '个体工商户实名', bindingWay: 10 },
  12: { name: '公账卡', other: '私账卡', leadsTo: '企业实名', bindingWay: 20 },
}
export type Kind = keyof typeof KINDS

/** In yuan, not nothing. Blanks come with what was copied out of a statement. */
const AMOUNT = {
  missing: '请输入验证金金额',
  fits: /^\s*(?=[\d.]*[1-9])(\d{1,8}(\.\d*)?|\.\d+)\s*$/,
  wrong: '请输入正确的验证金金额',
}

export interface BindingOptions {
  kind: Kind
  /** Said of a number or a telephone that can't be right. */
  wrongNumber: string
  wrongPhone: string
  /** Only the proof of its own kind is asked for; otherwise a card's status decides alone. */
  ownProof?: true
  /** The card is bound. */
  bound: (card: Pick<Outcome, 'bankAccountType'>) => unknown
}

/** Binds a card: its data, then the code or the amount that proves it. */
export function useBinding({ kind, wrongNumber, wrongPhone, ownProof, bound }: BindingOptions) {
  const screen = useScreen()
  const countdown = useCountdown()
  const step = ref<'form' | 'amount' | 'code'>('form')
  /** A bound card decides about kind, holder and identity of all further ones. */
  const main = shallowRef<BankCard>()
  let bindingTxSN = ''

  const card = reactive({
    bankAccountName: '',
    operationFlag: 10,
    bankAccountType: kind as string | number,
    bindingWay: KINDS[kind].bindingWay,
    bankAccountNumber: '',
    bankPhoneNumber: '',
    bankCardType: 10,
    bank_name: '',
    bankID: '',
    branchName: '',
    credentialType: 0,
    credentialNumber: '',
  })
  const words = /^[^]{2,64}$/
  const rules: Rules<typeof card> = {
    bankAccountName: { missing: '请输入账户名称', fits: words, wrong: '请输入正确的账户名称' },
    bankAccountNumber: { missing: '请输入银行卡号', fits: /^\d{6,23}$/, wrong: wrongNumber },
    bankPhoneNumber: { missing: '请输入预留手机号', fits: /^\d{11}$/, wrong: wrongPhone },
    branchName: { missing: '请输入支行名称', fits: words, wrong: '请输入正确的支行名称' },
    credentialNumber: { missing: '请输入身份证号', fits: /^[1-9][\dXx]{14,17}$/, wrong: '请输入正确的身份证号' },
    bankID: { missing: '请选择开户行' },
  }
  const tell = (text: string) => screen.banner(text)
  const form = useForm(card, rules, { firstOnly: true, tell })

  const proof = reactive({ amount: '', code: '' })
  // The bank counts the tries: nothing goes out that can't be right.
  const proofForm = useForm(
    proof,
    () => ({
      amount: step.value === 'amount' ? AMOUNT : undefined,
      code: step.value === 'code' ? { missing: '请输入验证码' } : undefined,
    }),
    { tell },
  )

  function choose(kind: Kind): void {
    card.bankAccountType = kind
    card.bindingWay = KINDS[kind].bindingWay
  }

  /** Goes on with the first of these cards when it isn't bound yet; the last bound one is the main card. */
  function resume(cards: NamedCard[]): void {
    const [first] = cards
    main.value = boundOf(cards).at(-1)
    if (first && String(first.status) !== '30' && first.bindingTxSN) {
      bindingTxSN = first.bindingTxSN
      const { bankAccountName, bankAccountNumber, bankAccountType, bankCardType, bankID, bank_name } = first
      const { bankPhoneNumber, bindingWay, branchName, credentialNumber, status } = first
      Object.assign(card, { bankAccountName, bankAccountNumber, bankAccountType, bankCardType, bankID, bank_name })
      Object.assign(card, { bankPhoneNumber, bindingWay, branchName, credentialNumber })
      const waits = ({ 15: 'code', 18: 'amount' } as const)[Number(status)] ?? 'form'
      const proof = Number(bankAccountType) === 11 ? 'code' : 'amount'
      step.value = ownProof && waits !== proof ? 'form' : waits
    }
    if (main.value) {
      const { bankAccountType, credentialNumber, bankAccountName } = main.value
      Object.assign(card, { bankAccountType, credentialNumber, bankAccountName })
    }
    card.bindingWay = KINDS[Number(card.bankAccountType) as Kind]?.bindingWay ?? card.bindingWay
  }

  /** Sends the card's data. The bank then sends a code or an amount, which `step` asks for. */
  const send = useOnce(async () => {
    if (!form.check()) return
    screen.frame?.cmfToastHide() // what was wrong before is no longer
    const answer = await bindCard({ ...card }, bindingTxSN)
    if (!screen.took(answer)) return
    const result = bankResult(answer)
    // Without a new one, the code that has come already stays good.
    if (result?.bindingTxSN) {
      bindingTxSN = result.bindingTxSN
      Object.assign(proof, { amount: '', code: '' })
    }
    const asked = `${result?.status} ${result?.bankAccountType}`
    if (asked !== '15 11' && asked !== '18 12') return screen.banner(result?.message)
    step.value = asked === '15 11' ? 'code' : 'amount'
    countdown.start(60)
  })

  const next = useOnce(async () => {
    const { name, other, leadsTo } = KINDS[Number(card.bankAccountType) === 11 ? 11 : 12]
    const question = `您当前绑定的为${name}，绑定成功后将无法更换为${other}，且后续只能进行${leadsTo}，是否确认绑定？`
    if (main.value || (await screen.here(ask(question)))) await send()
  })

  const confirm = proofForm.send(async () => {
    const { amount, code } = proof
    const given = step.value === 'amount' ? { amount: $counter.numToFixed(amount, 0.01, 0) } : { sMSCode: code }
    const answer = await proveCard(bindingTxSN, given)
    if (!screen.took(answer)) return
    const result = bankResult(answer)
    if (result?.status === DONE) return bound(result)
    if (result?.status === FAILED) step.value = 'form'
    screen.banner(result?.message)
  })

  return { card, form, proof: proofForm, step, main, left: countdown.left, choose, resume, send, next, confirm }
}

export type Binding = ReturnType<typeof useBinding>
