import { useLoad } from '../../shell/load'
import type { ApiResponse } from '../../shell/server'

export type StoredRecord<T> = ReturnType<typeof useStoredRecord<T>>

/**
 * Loads data for the editor of a lot. Doesn't reload them when the seller returns to the screen, because he may have
 * changed the form. `data` stays `undefined` until a load succeeds: missing data must not be saved as empty.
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
