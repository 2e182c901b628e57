import { ref, watch } from 'vue'
import { askCards } from '../../common/bank/api'
import { useLoad } from '../../shell/load'
import { useScreen } from '../../shell/navigation'
import type { ApiResponse } from '../../shell/server'
import { askOwnCompany, asResponse } from '../../shell/signed_in_user'
import { askCertRecord, askContractSigned } from '../api'
import { type FactName, type KnownFacts, nextStep, type Step } from './next_step'

const REVIEW_POLL_MS = 30_000

/**
 * Steps in which the user waits for a result. Only a step in `ENDS` can follow them; if a check finds any other step,
 * the screen ignores it.
 */
const WAITS: (Step | undefined)[] = ['review', 'signing']
const ENDS: Step[] = ['refused', 'signing', 'done']

/**
 * Finds the current step of the certification, when the screen opens and while the user waits for the servers. `enter`
 * prepares the screen for a new step; if it returns false, the step isn't shown.
 */
export function useCertificationSteps(enter: (state: Step, known: KnownFacts) => Promise<boolean>) {
  const screen = useScreen()
  const state = ref<Step>()
  /**
   * Data that the servers have returned so far. They are kept after a lost response, so that only the missing request
   * is repeated.
   */
  let kept: KnownFacts = {}

  async function find(): Promise<ApiResponse<Step> | undefined> {
    // This check uses the same object to its end, even if `kept` is replaced meanwhile. So a late response to a request
    // that was sent twice doesn't reach the next check: the user may have submitted the form since.
    const answers = kept
    // During a review, the bank cards can't change, so they aren't requested. The certification record is requested
    // only if the company's data don't tell yet which step comes next.
    const reviews = state.value === 'review'
    if (reviews) answers.cards = []
    // Asks early whether the contract is signed, because this request is slow. The response is needed only if the
    // review was successful.
    let signed = reviews ? undefined : asResponse(askContractSigned())
    const questions = {
      signed: () => (signed ??= asResponse(askContractSigned())),
      company: async () => {
        if (state.value === 'signing') await signed // this request makes the server update the company
        return asResponse(askOwnCompany())
      },
      file: () => asResponse(askCertRecord()),
      cards: askCards,
    }
    const ask = async (question: FactName): Promise<ApiResponse<never> | undefined> => {
      const response = await questions[question]()
      if (response?.res === 's') Object.assign(answers, { [question]: response.data })
      return response as ApiResponse<never> | undefined
    }
    for (;;) {
      const next = nextStep(answers)
      if (typeof next === 'string') {
        // Only a step in which the user waits can end. In other steps, this is a late response to a request that was
        // sent twice, and `enter` would overwrite what the user has typed since.
        const stays = (!ENDS.includes(next) || !WAITS.includes(state.value)) && state.value
        if (!stays && !(await enter(next, answers))) return undefined
        kept = {}
        return { res: 's', data: stays || next }
      }
      const responses = await Promise.all(next.slice(0, reviews ? 1 : undefined).map(ask))
      if (!responses.every((response) => response?.res === 's'))
        return responses.find((response) => response?.res === 'f')
    }
  }
  const found = useLoad(find, { once: true, reportErrorTo: 'nobody', onLoaded: (now) => (state.value = now) })

  watch(state, (now, _, left) => now === 'review' && left(screen.every(REVIEW_POLL_MS, found.load)))
  // The user signs the contract on a PC, so the state is checked again when he comes back to this screen.
  screen.on('show', () => void (WAITS.includes(state.value) && found.load()))

  return { state, found }
}
