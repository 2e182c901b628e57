import { useLoad } from '../../shell/load'
import type { ApiResponse } from '../../shell/server'

export type StoredRecord<T> = ReturnType<typeof useStoredRecord<T>>

/**
 * What the servers keep of a lot. It is read once, for then its seller writes in it; and it is nothing until it has come:
 * what did not load must never be taken for empty, and saved over.
 */
export const useStoredRecord = <T>(
  ask: () => Promise<ApiResponse<T> | undefined>,
  onLoaded?: (data: NonNullable<T>) => unknown,
) =>
  useLoad(
    async () => {
      const response = await ask()
      return response?.res === 'f' ? { ...response, msg: response.msg || '数据错误' } : response
    },
    { once: true, reportErrorTo: 'banner', onLoaded },
  )
