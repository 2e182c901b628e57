import { ref, watch } from 'vue'
import { askCards } from '../../common/bank/api'
import { useLoad } from '../../shell/load'
import { useScreen } from '../../shell/navigation'
import type { Answer } from '../../shell/server'
import { answerOf, askCompany } from '../../shell/who'
import { askFile, askSigned } from '../api'
import { type Answers, type Question, standing, type State } from './standing'

const REVIEW = 30_000

/** From here the servers alone lead on: it ends in one of `ENDS`, whatever else they say meanwhile. */
const WAITS: (State | undefined)[] = ['review', 'signing']
const ENDS: State[] = ['refused', 'signing', 'done']

/**
 * Where the run stands: worked out anew whenever the screen opens, and moved on by its steps. Before a state shows,
 * `enter` takes over what the servers know of it; when it can't, the state doesn't begin.
 */
export function useRun(enter: (state: State, known: Answers) => Promise<boolean>) {
  const screen = useScreen()
  const state = ref<State>()
  /** What has been told since it was last worked out: where an answer got lost, only that one is asked for again. */
  let answers: Answers = {}

  async function find(): Promise<Answer<State> | undefined> {
    // Until a review ends, only the company and its file can tell anything new, and one is asked after the other.
    const reviews = state.value === 'review'
    if (reviews) answers.cards = []
    let signed = reviews ? undefined : answerOf(askSigned()) // takes its time, and only an accepted file needs it
    const questions = {
      signed: () => (signed ??= answerOf(askSigned())),
      company: async () => {
        if (state.value === 'signing') await signed // it brings the company's record up to date
        return answerOf(askCompany())
      },
      file: () => answerOf(askFile()),
      cards: askCards,
    }
    const ask = async (question: Question): Promise<Answer<never> | undefined> => {
      const answer = await questions[question]()
      if (answer?.res === 's') Object.assign(answers, { [question]: answer.data })
      return answer as Answer<never> | undefined
    }
    for (;;) {
      const next = standing(answers)
      if (typeof next === 'string') {
        const stays = !ENDS.includes(next) && state.value
        if (!stays && !(await enter(next, answers))) return undefined
        answers = {}
        return { res: 's', data: stays || next }
      }
      const told = await Promise.all(next.slice(0, reviews ? 1 : undefined).map(ask))
      if (!told.every((answer) => answer?.res === 's')) return told.find((answer) => answer?.res === 'f')
    }
  }
  const found = useLoad(find, { once: true, tell: 'nobody', came: (now) => (state.value = now) })

  watch(state, (now, _, left) => now === 'review' && left(screen.every(REVIEW, found.load)))
  // The contract is signed on a PC. Who comes back from there finds it done.
  screen.on('show', () => void (WAITS.includes(state.value) && found.load()))

  return { state, found }
}
