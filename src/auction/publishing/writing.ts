import { reactive } from 'vue'
import { useForm } from '../../common/form'
import { useUnseen } from '../../common/unseen'
import { settings } from '../../settings'
import { useScreen } from '../../shell/navigation'
import type { Answer } from '../../shell/server'
import { askDraft, askParameter, askTerms, saveDraft, saveTerms } from '../api'
import { isSentBack, isValued } from '../lot/states'
import { showReasons, showValuation } from './boxes'
import { useKept } from './kept'
import { draftOf, emptyWritten, type Half, NO_PRICES, pricesOf, readDraft, readPrices } from './written'

export type Writing = ReturnType<typeof useWriting>

/** A half that has come, or what stands for one that has never been written. */
async function half(asking: Promise<Answer<Half> | undefined>, none: Half): Promise<Answer<Half> | undefined> {
  const answer = await asking
  return answer?.res === 's' ? { ...answer, data: Object(answer.data) === answer.data ? answer.data : none } : answer
}

/** A lot while its seller writes it. It comes and goes in two halves, and one that never came never goes. */
export function useWriting(id: string) {
  const screen = useScreen()
  const value = reactive(emptyWritten())
  /** Amounts that have just followed from another one. */
  const unseen = useUnseen()
  const form = useForm(value, {
    name_goods: { hint: '请输入商品名称,不能少于5个字' },
    catelog_goods: { hint: '请选择商品分类' },
    type_delivery: { hint: '请选择交货方式' },
    id_division: { hint: '请选择交货地点' },
    day_duration_deal: { hint: '交货时限' },
    amount_goods: { hint: '0' },
    money_start: { hint: '0' },
    money_step: { hint: '0' },
    money_deposit: { hint: '0' },
  })

  const draft = useKept(
    () => half(askDraft(id, { asIs: true }), { id_goods_revision: id }),
    (read) => {
      Object.assign(value, readDraft(read))
      settleCurrency()
      if (!Number(read.day_duration_deal)) void suggestDays()
      if (isValued(read.state_goods)) void showValuation(screen, id)
      if (isSentBack(read.state_goods)) void showReasons(screen, id)
    },
  )
  const prices = useKept(
    () => half(askTerms(id, { asIs: true }) as Promise<Answer<Half>>, NO_PRICES),
    (read) => {
      Object.assign(value, readPrices(read))
      settleCurrency()
    },
  )

  /** A lot that has never had a currency begins with yuan. */
  function settleCurrency(): void {
    if (draft.data && prices.data && !Number(draft.data.money_unit)) value.money_unit ||= '1'
  }

  async function suggestDays(): Promise<void> {
    const before = value.day_duration_deal
    const answer = await askParameter(settings.deliveryTime, { header: 'none' })
    const minutes = Number(answer?.data?.param_value)
    if (minutes && value.day_duration_deal === before) value.day_duration_deal = String(minutes / 1_440)
  }

  /** Both halves that have come go back, the draft first, whatever becomes of it. */
  async function send(): Promise<(Answer | undefined)[]> {
    // As they stand at the tap: nothing that is written meanwhile goes out unchecked.
    const [words, sums] = [draft.data && draftOf(draft.data, value), prices.data && pricesOf(prices.data, value)]
    return [...(words ? [await saveDraft(words)] : []), ...(sums ? [await saveTerms(id, sums)] : [])]
  }

  /** Whether both halves have arrived; what was refused is told once, and rather with its reason. */
  async function save(): Promise<boolean> {
    const failed = (await send()).filter((answer) => answer?.res !== 's')
    return !failed.length || screen.took(failed.find((answer) => answer?.msg) ?? failed[0])
  }

  return { id, value, form, draft, prices, unseen, send, save }
}
