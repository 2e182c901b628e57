import { reactive, ref, shallowRef } from 'vue'
import { showConfirm } from '../../shell/dialogs'
import { useScreen } from '../../shell/navigation'
import { useTapAction } from '../../shell/tap_action'
import { useCountdown } from '../../shell/timers'
import { type Rules, useForm } from '../form'
import { $counter } from '../money'
import { type BankCard, bindCard, type NamedCard, verifyCard } from './api'
import { boundCards } from './cards'
import { DONE, FAILED, parseBankResult, type ParsedBankResult } from './result'

/**
 * The two kinds of card: 11 belongs to a person, 12 to a company. `other`: name of the other kind. `leadsTo`: the
 * certification that the user can apply for after binding such a card. `bindingWay`: see `BankCard`.
 */
const KINDS = {
  11: { name: '私账卡', other: '公账卡', leadsTo: '个体工商户实名', bindingWay: 10 },
  12: { name: '公账卡', other: '私账卡', leadsTo: '企业实名', bindingWay: 20 },
}
export type CardKind = keyof typeof KINDS

/**
 * Form rule for the amount of the bank's test transfer, in yuan. The amount must be above 0. Spaces around it are allowed,
 * because text copied from a bank statement can contain them.
 */
const AMOUNT = {
  missing: '请输入验证金金额',
  fits: /^\s*(?=[\d.]*[1-9])(\d{1,8}(\.\d*)?|\.\d+)\s*$/,
  wrong: '请输入正确的验证金金额',
}

export interface CardBindingOptions {
  kind: CardKind
  /** Error texts for an invalid card number and an invalid phone number. */
  wrongNumber: string
  wrongPhone: string
  /**
   * If true, an interrupted binding continues only if the bank waits for the usual proof of ownership: the SMS code for a
   * person's card, the amount of the test transfer for a company's. Otherwise the user starts again with the form.
   */
  ownProof?: true
  onBound: (card: Pick<ParsedBankResult, 'bankAccountType'>) => unknown
}

/**
 * Binds a bank card in two steps. The user first fills in a form with the card's data, and then enters the SMS code that the
 * bank has sent, or the amount of the bank's test transfer.
 */
export function useCardBinding({ kind, wrongNumber, wrongPhone, ownProof, onBound }: CardBindingOptions) {
  const screen = useScreen()
  const countdown = useCountdown()
  const step = ref<'form' | 'amount' | 'code'>('form')
  /** The card that is already bound, if any. All further cards must have its kind, holder name and identity number. */
  const mainCard = shallowRef<BankCard>()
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
  const showError = (text: string) => screen.showBanner(text)
  const form = useForm(card, rules, { stopAtFirstError: true, showError })

  const proof = reactive({ amount: '', code: '' })
  // The bank allows only a few attempts, so the form refuses empty or malformed input instead of sending it.
  const proofForm = useForm(
    proof,
    () => ({
      amount: step.value === 'amount' ? AMOUNT : undefined,
      code: step.value === 'code' ? { missing: '请输入验证码' } : undefined,
    }),
    { showError },
  )

  function chooseKind(kind: CardKind): void {
    card.bankAccountType = kind
    card.bindingWay = KINDS[kind].bindingWay
  }

  /** Continues to bind the newest card (the first of `cards`) unless it is bound. `mainCard` is the oldest bound card. */
  function resume(cards: NamedCard[]): void {
    const [first] = cards
    mainCard.value = boundCards(cards).at(-1)
    if (first && String(first.status) !== '30' && first.bindingTxSN) {
      bindingTxSN = first.bindingTxSN
      const { bankAccountName, bankAccountNumber, bankAccountType, bankCardType, bankID, bank_name } = first
      const { bankPhoneNumber, bindingWay, branchName, credentialNumber, status } = first
      Object.assign(card, { bankAccountName, bankAccountNumber, bankAccountType, bankCardType, bankID, bank_name })
      Object.assign(card, { bankPhoneNumber, bindingWay, branchName, credentialNumber })
      const pendingStep = ({ 15: 'code', 18: 'amount' } as const)[Number(status)] ?? 'form'
      const usualProof = Number(bankAccountType) === 11 ? 'code' : 'amount'
      step.value = ownProof && pendingStep !== usualProof ? 'form' : pendingStep
    }
    if (mainCard.value) {
      const { bankAccountType, credentialNumber, bankAccountName } = mainCard.value
      Object.assign(card, { bankAccountType, credentialNumber, bankAccountName })
    }
    card.bindingWay = KINDS[Number(card.bankAccountType) as CardKind]?.bindingWay ?? card.bindingWay
  }

  /** Sends the card's data. The bank then sends an SMS code or a test transfer, and `step` changes to the matching input. */
  const send = useTapAction(async () => {
    if (!form.check()) return
    screen.frame?.cmfToastHide() // the banner may still show an error of an earlier attempt
    const response = await bindCard({ ...card }, bindingTxSN)
    if (!screen.checkSuccess(response)) return
    const result = parseBankResult(response)
    // Clears the typed code or amount only if there is a new `bindingTxSN`. Without one, the bank's earlier SMS code or test
    // transfer stays valid.
    if (result?.bindingTxSN) {
      bindingTxSN = result.bindingTxSN
      Object.assign(proof, { amount: '', code: '' })
    }
    const asked = `${result?.status} ${result?.bankAccountType}`
    if (asked !== '15 11' && asked !== '18 12') return screen.showBanner(result?.message)
    step.value = asked === '15 11' ? 'code' : 'amount'
    countdown.start(60)
  })

  const confirmAndSend = useTapAction(async () => {
    const { name, other, leadsTo } = KINDS[Number(card.bankAccountType) === 11 ? 11 : 12]
    const question = `您当前绑定的为${name}，绑定成功后将无法更换为${other}，且后续只能进行${leadsTo}，是否确认绑定？`
    if (mainCard.value || (await screen.ifStillHere(showConfirm(question)))) await send()
  })

  const submitProof = proofForm.handleSubmit(async () => {
    const { amount, code } = proof
    const given = step.value === 'amount' ? { amount: $counter.numToFixed(amount, 0.01, 0) } : { sMSCode: code }
    const response = await verifyCard(bindingTxSN, given)
    if (!screen.checkSuccess(response)) return
    const result = parseBankResult(response)
    if (result?.status === DONE) return onBound(result)
    if (result?.status === FAILED) step.value = 'form'
    screen.showBanner(result?.message)
  })

  return {
    card,
    form,
    proof: proofForm,
    step,
    mainCard,
    left: countdown.left,
    chooseKind,
    resume,
    send,
    confirmAndSend,
    submitProof,
  }
}

export type CardBinding = ReturnType<typeof useCardBinding>
