import { useLoad } from '../../shell/load'
import type { Answer } from '../../shell/server'

export type Kept<T> = ReturnType<typeof useKept<T>>

/**
 * What the servers keep of a lot. It is read once, for then its seller writes in it; and it is nothing until it has come:
 * what did not load must never be taken for empty, and saved over.
 */
export const useKept = <T>(ask: () => Promise<Answer<T> | undefined>, came?: (data: NonNullable<T>) => unknown) =>
  useLoad(
    async () => {
      const answer = await ask()
      return answer?.res === 'f' ? { ...answer, msg: answer.msg || '数据错误' } : answer
    },
    { once: true, tell: 'banner', came },
  )
