import { $counter } from '../../common/money'
import type { Screen } from '../../shell/navigation'
import { listOf } from '../../shell/server'
import { askRejectionReasons, askValuation } from '../api'

/** Converts HTML to plain text, because dialogs show no markup. */
function plain(markup: string): string {
  const lines = markup.replace(/<br\s*\/?>/gi, '\n')
  return new DOMParser().parseFromString(lines, 'text/html').body.textContent
}

/** Shows a dialog with the platform's valuation of a lot. */
export async function showValuation(screen: Screen, id: string): Promise<void> {
  const response = await askValuation(id)
  if (response?.res !== 's' || !response.data) return
  const { price, evaluate_desc } = response.data
  await screen.showConfirm({
    title: `估价结果是${$counter.numToFixed(price, 1_000, 3)}`,
    text: plain(evaluate_desc ?? ''),
  })
}

/** Shows a dialog with the reasons why a lot was rejected. */
export async function showRejectionReasons(screen: Screen, id: string): Promise<void> {
  const lines = listOf((await askRejectionReasons(id))?.data).map(
    ({ reason_meta, reason_detail }, n) => `${n + 1}、${reason_meta}:${reason_detail ?? ''}`,
  )
  if (lines.length) await screen.showConfirm({ title: '被拒原因', text: lines.join('\n'), cancel: false })
}
