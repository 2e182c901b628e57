import { reactive } from 'vue'
import { useForm } from '../../common/form'
import { useUnseenFormChanges } from '../../common/unseen_form_changes'
import { settings } from '../../settings'
import { useScreen } from '../../shell/navigation'
import type { ApiResponse } from '../../shell/server'
import { askAuctionParameter, askDraft, askTerms, saveDraft, saveTerms } from '../api'
import { isSentBack, isValued } from '../lot/states'
import {
  draftToForm,
  formToDraft,
  formToPrices,
  type LotRecordFields,
  newLotForm,
  NO_PRICES,
  pricesToForm,
} from './lot_form'
import { showRejectionReasons, showValuation } from './review_dialogs'
import { useStoredRecord } from './stored_record'

export type LotEditor = ReturnType<typeof useLotEditor>

/** A half that has come, or what stands for one that has never been written. */
async function half(
  asking: Promise<ApiResponse<LotRecordFields> | undefined>,
  none: LotRecordFields,
): Promise<ApiResponse<LotRecordFields> | undefined> {
  const response = await asking
  return response?.res === 's'
    ? { ...response, data: Object(response.data) === response.data ? response.data : none }
    : response
}

/** A lot while its seller writes it. It comes and goes in two halves, and one that never came never goes. */
export function useLotEditor(id: string) {
  const screen = useScreen()
  const value = reactive(newLotForm())
  /** Amounts that have just followed from another one. */
  const unseen = useUnseenFormChanges()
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

  const draft = useStoredRecord(
    () => half(askDraft(id, { asIs: true }), { id_goods_revision: id }),
    (read) => {
      Object.assign(value, draftToForm(read))
      settleCurrency()
      if (!Number(read.day_duration_deal)) void suggestDays()
      if (isValued(read.state_goods)) void showValuation(screen, id)
      if (isSentBack(read.state_goods)) void showRejectionReasons(screen, id)
    },
  )
  const prices = useStoredRecord(
    () => half(askTerms(id, { asIs: true }) as Promise<ApiResponse<LotRecordFields>>, NO_PRICES),
    (read) => {
      Object.assign(value, pricesToForm(read))
      settleCurrency()
    },
  )

  /** A lot that has never had a currency begins with yuan. */
  function settleCurrency(): void {
    if (draft.data && prices.data && !Number(draft.data.money_unit)) value.money_unit ||= '1'
  }

  async function suggestDays(): Promise<void> {
    const before = value.day_duration_deal
    const response = await askAuctionParameter(settings.deliveryTimeParameter, { header: 'none' })
    const minutes = Number(response?.data?.param_value)
    if (minutes && value.day_duration_deal === before) value.day_duration_deal = String(minutes / 1_440)
  }

  /** Both halves that have come go back, the draft first, whatever becomes of it. */
  async function send(): Promise<(ApiResponse | undefined)[]> {
    // As they stand at the tap: nothing that is written meanwhile goes out unchecked.
    const [words, sums] = [
      draft.data && formToDraft(draft.data, value),
      prices.data && formToPrices(prices.data, value),
    ]
    return [...(words ? [await saveDraft(words)] : []), ...(sums ? [await saveTerms(id, sums)] : [])]
  }

  /** Whether both halves have arrived; what was refused is told once, and rather with its reason. */
  async function save(): Promise<boolean> {
    const failed = (await send()).filter((response) => response?.res !== 's')
    return !failed.length || screen.checkSuccess(failed.find((response) => response?.msg) ?? failed[0])
  }

  return { id, value, form, draft, prices, unseen, send, save }
}
