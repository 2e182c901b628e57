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

/**
 * Returns the response to a request for a lot's draft or prices. If the servers don't have this record yet, the
 * response contains `initial` instead.
 */
async function loadRecord(
  loading: Promise<ApiResponse<LotRecordFields> | undefined>,
  initial: LotRecordFields,
): Promise<ApiResponse<LotRecordFields> | undefined> {
  const response = await loading
  return response?.res === 's'
    ? { ...response, data: Object(response.data) === response.data ? response.data : initial }
    : response
}

/**
 * Form and stored data of a lot that its seller edits. The servers keep a lot in two records, draft and prices. A
 * record that couldn't be loaded is never sent, because the empty form would overwrite the stored data.
 */
export function useLotEditor(id: string) {
  const screen = useScreen()
  const value = reactive(newLotForm())
  /** Remembers that amounts were just recalculated, so that the lot isn't submitted before the seller can see them. */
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
    () => loadRecord(askDraft(id, { asIs: true }), { id_goods_revision: id }),
    (read) => {
      Object.assign(value, draftToForm(read))
      settleCurrency()
      if (!Number(read.day_duration_deal)) void suggestDays()
      if (isValued(read.state_goods)) void showValuation(screen, id)
      if (isSentBack(read.state_goods)) void showRejectionReasons(screen, id)
    },
  )
  const prices = useStoredRecord(
    () => loadRecord(askTerms(id, { asIs: true }) as Promise<ApiResponse<LotRecordFields>>, NO_PRICES),
    (read) => {
      Object.assign(value, pricesToForm(read))
      settleCurrency()
    },
  )

  /** Preselects yuan for a lot that has no currency yet. */
  function settleCurrency(): void {
    if (draft.data && prices.data && !Number(draft.data.money_unit)) value.money_unit ||= '1'
  }

  async function suggestDays(): Promise<void> {
    const before = value.day_duration_deal
    const response = await askAuctionParameter(settings.deliveryTimeParameter, { header: 'none' })
    const minutes = Number(response?.data?.param_value)
    if (minutes && value.day_duration_deal === before) value.day_duration_deal = String(minutes / 1_440)
  }

  /** Sends the draft, and then the prices even if the draft was refused. Skips each of them if it was never loaded. */
  async function send(): Promise<(ApiResponse | undefined)[]> {
    // Copies the form before the first request, because text that the seller types during the requests hasn't been
    // checked.
    const [draftFields, priceFields] = [
      draft.data && formToDraft(draft.data, value),
      prices.data && formToPrices(prices.data, value),
    ]
    return [
      ...(draftFields ? [await saveDraft(draftFields)] : []),
      ...(priceFields ? [await saveTerms(id, priceFields)] : []),
    ]
  }

  /** Saves the draft and the prices. Returns whether both were saved; otherwise shows one of the errors. */
  async function save(): Promise<boolean> {
    const failed = (await send()).filter((response) => response?.res !== 's')
    return !failed.length || screen.checkSuccess(failed.find((response) => response?.msg) ?? failed[0])
  }

  return { id, value, form, draft, prices, unseen, send, save }
}
