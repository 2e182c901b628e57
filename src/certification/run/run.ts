import { ref, watch } from 'vue'
import { askCards } from '../../common/bank/api'
import { useLoad } from '../../shell/load'
import { useScreen } from '../../shell/navigation'
import type { Answer } from '../../shell/server'
import { answerOf, askCompany, readCompany, unknown } from '../../shell/who'
import { askFile, askSigned } from '../api'
import { type Answers, type Question, reviewed, standing, type State } from './standing'

const REVIEW = 30_000

/**
 * Where the run stands: worked out anew whenever the screen opens, and moved on by its steps. Before a state shows,
 * `enter` takes over what the servers know of it; when it can't, the state doesn't begin.
 */
export function useRun(enter: (state: State, known: Answers) => Promise<boolean>) {
  const screen = useScreen()
  const state = ref<State>()
  const answers: Answers = {}

  async function find(): Promise<Answer<State> | undefined> {
    const signed = answerOf(askSigned()) // takes its time, and only an accepted file needs it
    const questions = {
      signed: () => signed,
      company: readCompany,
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
      if (typeof next === 'string') return (await enter(next, answers)) ? { res: 's', data: next } : undefined
      const told = await Promise.all(next.map(ask))
      if (!told.every((answer) => answer?.res === 's')) return told.find((answer) => answer?.res === 'f')
    }
  }
  const found = useLoad(find, { once: true, came: (now) => (state.value = now) })

  /** Looks whether the review has ended. An answer that comes after it has been left changes nothing. */
  watch(state, (now, _, left) => {
    if (now !== 'review') return
    let over = false
    const stop = screen.every(REVIEW, async () => {
      const company = await askCompany()
      const file = await askFile()
      if (over || file === unknown) return
      const next = reviewed(company === unknown ? null : company, file, !!answers.company?.mch_id)
      if (next !== 'review' && (await enter(next, { file })) && !over) state.value = next
    })
    left(() => {
      over = true
      stop()
    })
  })

  /** The contract is signed on a PC. Who comes back from there finds it done. */
  screen.on('show', async () => {
    if (state.value !== 'signing') return
    await askSigned()
    const company = await askCompany()
    if (company !== unknown && company?.sign_status === 2 && state.value === 'signing') state.value = 'done'
  })

  return { state, found }
}
