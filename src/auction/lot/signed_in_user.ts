import { useLoad } from '../../shell/load'
import { askSignedInUser, NOT_KNOWN } from '../../shell/signed_in_user'

/** Loads the signed-in user for the screen of a lot or an order. `data` is null if nobody is signed in. */
export const useSignedInUser = () =>
  useLoad(
    async () => {
      const user = await askSignedInUser()
      return user === NOT_KNOWN ? undefined : { res: 's', data: user }
    },
    { reportErrorTo: 'nobody' },
  )
