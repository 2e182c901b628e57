import { reactive } from 'vue'
import { useForm } from '../../common/form'
import { settings } from '../../settings'
import { useScreen } from '../../shell/navigation'
import { type Answer, server } from '../../shell/server'
import { showReasons, showValuation } from './boxes'
import { useKept } from './kept'
import { draftOf, emptyWritten, type Half, NO_PRICES, pricesOf, readDraft, readPrices } from './written'
import { isSentBack, isValued } from '../lot/states'

export type Writing = ReturnType<typeof useWriting>

const isHalf = (data: unknown): data is Half => !!data && typeof data === 'object'

/** A lot while its seller writes it. It comes and goes in two halves, and one that never came never goes. */
export function useWriting(id: string) {
  const screen = useScreen()
  const value = reactive(emptyWritten())
  const form = useForm(value, {
    name_goods: { hint: '请输入商品名称,不能少于5个字' },
    catelog_goods: { hint: '请选择商品分类' },
    type_delivery: { hint: '请选择交货方式' },
    id_division: { hint: '请选择交货地点' },
    day_duration_deal: { hint: '交货时限' },
    ...{
      amount_goods: { hint: '0' },
      money_start: { hint: '0' },
      money_step: { hint: '0' },
      money_deposit: { hint: '0' },
    },
  })

  const draft = useKept<Half>(`/goods/getdraft/${id}`, (data) => {
    const half = isHalf(data) ? data : { id_goods_revision: id }
    Object.assign(value, readDraft(half))
    settleCurrency(half, prices.value)
    if (!Number(half.day_duration_deal)) void suggestDays()
    if (isValued(half.state_goods)) void showValuation(screen, id)
    if (isSentBack(half.state_goods)) void showReasons(screen, id)
    return half
  })
  const prices = useKept<Half>(`/anon/goods/auction/get/pros/${id}`, (data) => {
    const half = isHalf(data) ? data : NO_PRICES
    Object.assign(value, readPrices(half))
    settleCurrency(draft.value, half)
    return half
  })

  /** A lot that has never had a currency begins with yuan. */
  function settleCurrency(one?: Half, other?: Half): void {
    if (one && other && !Number(one.money_unit)) value.money_unit ||= '1'
  }

  async function suggestDays(): Promise<void> {
    const before = value.day_duration_deal
    const path = `/anon/goods/auction/bizparam/${settings.deliveryTime}`
    const answer = await server.get<{ param_value: string }>(path, {}, { header: 'none' })
    const minutes = Number(answer?.data?.param_value)
    if (answer?.res === 's' && minutes && value.day_duration_deal === before)
      value.day_duration_deal = String(minutes / 1_440)
  }

  /** Both halves that have come go back, the draft first, whatever becomes of it. */
  async function send(): Promise<(Answer | undefined)[]> {
    const bodies = [
      draft.value && { path: '/goods/update', body: draftOf(draft.value, value) },
      prices.value && { path: `/goods/auction/update/pros/${id}`, body: pricesOf(prices.value, value) },
    ]
    const answers = []
    for (const half of bodies) if (half) answers.push(await server.post(half.path, half.body))
    return answers
  }

  /** Whether both halves have arrived; what was refused is told once, and rather with its reason. */
  async function save(): Promise<boolean> {
    const failed = (await send()).filter((answer) => answer?.res !== 's' || answer.response_status)
    return !failed.length || screen.took(failed.find((answer) => answer?.msg) ?? failed[0])
  }

  return { id, value, form, draft, prices, send, save }
}
