import { ref, watch } from 'vue'
import { askCards } from '../../common/bank/cards'
import { useScreen } from '../../shell/navigation'
import { server } from '../../shell/server'
import { askCompany, known, type Known, unknown } from '../../shell/who'
import { askFile } from '../api'
import { type Answers, type Question, reviewed, type State, standing } from './standing'

/** Whether the contract with the bank is signed. The server looks it up there, and brings the company's record up to date. */
export async function askSigned(): Promise<Known<boolean>> {
  const answer = await server.post<{ code?: string; status?: string } | null>('/zj/query/sign')
  return known(answer, ({ data }) => String(data?.code) === '2000' && String(data?.status) === '20')
}

const REVIEW = 30_000

/**
 * Where the run stands: worked out anew whenever the screen opens, and moved on by its steps. Before a state shows,
 * `enter` takes over what the servers know of it; when it can't, the state doesn't begin.
 */
export function useRun(enter: (state: State, known: Answers) => Promise<boolean>) {
  const screen = useScreen()
  const state = ref<State>()
  const failed = ref(false)
  const answers: Answers = {}

  async function load(): Promise<void> {
    failed.value = false
    const signed = askSigned() // takes its time, and only an accepted file needs it
    const questions = { signed: () => signed, company: askCompany, file: askFile, cards: askCards }
    const ask = async (question: Question) => {
      const answer = await questions[question]()
      if (answer !== unknown) Object.assign(answers, { [question]: answer })
      return answer !== unknown
    }
    for (;;) {
      const next = standing(answers)
      const found = typeof next === 'string'
      const went = found ? await enter(next, answers) : (await Promise.all(next.map(ask))).every(Boolean)
      if (!went) return void (failed.value = true)
      if (found) return void (state.value = next)
    }
  }
  void load()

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

  return { state, failed, load }
}
