import { aiServer } from '../shell/server'
import { type Known, known, unknown } from '../shell/who'
import { chat } from './chat/chat'
import type { Agent, Balance } from './chat/records'

interface Beans {
  balance: number
  freeTimes: number
}

/** Reads the beans and free questions that are left. What could not be asked stays as it was. */
export async function getUserBalance(): Promise<Known<Beans>> {
  const answer = await aiServer.get<never, Balance>('/balance/get')
  const beans = known(answer?.res === 'f' ? undefined : answer, ({ balance, freeTimes }) => ({
    balance: Number(balance) || 0,
    freeTimes: Number(freeTimes) || 0,
  }))
  if (beans !== unknown) Object.assign(chat, beans)
  return beans
}

/** The agents that answer, with what a question costs. */
export const askAgents = () => aiServer.get<never, Agent[]>('/api/get/all')
