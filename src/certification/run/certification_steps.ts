import { ref, watch } from 'vue'
import { askCards } from '../../common/bank/api'
import { useLoad } from '../../shell/load'
import { useScreen } from '../../shell/navigation'
import type { ApiResponse } from '../../shell/server'
import { askOwnCompany, asResponse } from '../../shell/signed_in_user'
import { askCertRecord, askContractSigned } from '../api'
import { type FactName, type KnownFacts, nextStep, type Step } from './next_step'

const REVIEW = 30_000

/** From here the servers alone lead on: it ends in one of `ENDS`, whatever else they say meanwhile. */
const WAITS: (Step | undefined)[] = ['review', 'signing']
const ENDS: Step[] = ['refused', 'signing', 'done']

/**
 * Where the run stands: worked out anew whenever the screen opens, and moved on by its steps. Before a state shows,
 * `enter` takes over what the servers know of it; when it can't, the state doesn't begin.
 */
export function useCertificationSteps(enter: (state: Step, known: KnownFacts) => Promise<boolean>) {
  const screen = useScreen()
  const state = ref<Step>()
  /** What has been told since it was last worked out: where an answer got lost, only that one is asked for again. */
  let answers: KnownFacts = {}

  async function find(): Promise<ApiResponse<Step> | undefined> {
    // Until a review ends, only the company and its file can tell anything new, and one is asked after the other.
    const reviews = state.value === 'review'
    if (reviews) answers.cards = []
    let signed = reviews ? undefined : asResponse(askContractSigned()) // takes its time, and only an accepted file needs it
    const questions = {
      signed: () => (signed ??= asResponse(askContractSigned())),
      company: async () => {
        if (state.value === 'signing') await signed // it brings the company's record up to date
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
        const stays = !ENDS.includes(next) && state.value
        if (!stays && !(await enter(next, answers))) return undefined
        answers = {}
        return { res: 's', data: stays || next }
      }
      const told = await Promise.all(next.slice(0, reviews ? 1 : undefined).map(ask))
      if (!told.every((response) => response?.res === 's')) return told.find((response) => response?.res === 'f')
    }
  }
  const found = useLoad(find, { once: true, reportErrorTo: 'nobody', onLoaded: (now) => (state.value = now) })

  watch(state, (now, _, left) => now === 'review' && left(screen.every(REVIEW, found.load)))
  // The contract is signed on a PC. Who comes back from there finds it done.
  screen.on('show', () => void (WAITS.includes(state.value) && found.load()))

  return { state, found }
}
