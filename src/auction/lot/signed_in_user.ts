import { useLoad } from '../../shell/load'
import { askSignedInUser, NOT_KNOWN } from '../../shell/signed_in_user'

/** Who looks at a lot or an order; `null` is nobody. */
export const useSignedInUser = () =>
  useLoad(
    async () => {
      const user = await askSignedInUser()
      return user === NOT_KNOWN ? undefined : { res: 's', data: user }
    },
    { reportErrorTo: 'nobody' },
  )
