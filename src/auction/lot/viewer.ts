import { useLoad } from '../../shell/load'
import { askUser, unknown } from '../../shell/who'

/** Who looks at a lot or an order; `null` is nobody. */
export const useViewer = () =>
  useLoad(
    async () => {
      const user = await askUser()
      return user === unknown ? undefined : { res: 's', data: user }
    },
    { tell: 'nobody' },
  )
