import { useScreen } from '../../shell/navigation'
import { askOwnCompanyResponse, NOT_KNOWN } from '../../shell/signed_in_user'
import type { Store } from '../../trade/store/store'
import { askStore, createStore, flushRole } from '../api'

/** Functions for opening a store. One screen uses them to choose a membership, another one to pay for it. */
export function useStoreOpening() {
  const screen = useScreen()

  /** Returns the user's company. If there is none or it can't be loaded, the banner shows why. */
  async function companyOf() {
    const answer = await screen.ifStillHere(askOwnCompanyResponse())
    if (!screen.checkSuccess(answer)) return undefined
    if (!answer.data) screen.showBanner('请先完成实名认证')
    return answer.data
  }

  return {
    companyOf,

    /**
     * Returns the record of the company's store, and creates one if there is none. After an error, shows it and returns
     * undefined.
     */
    async ensureStore(): Promise<Partial<Store> | undefined> {
      const store = await screen.ifStillHere(askStore((response) => screen.checkSuccess(response)))
      if (store === NOT_KNOWN) return undefined
      if (store) return store
      const company = await companyOf()
      if (!company) return undefined
      const { company_id: id_company, company_name: name } = company
      return screen.checkSuccess(await createStore({ id_company: Number(id_company), name })) ? {} : undefined
    },

    /**
     * Unlocks the store's features for the company. The store is already paid for, so this is retried until it works.
     * Only the first error is shown.
     */
    async refreshRoles(): Promise<void> {
      let response = await flushRole()
      // Replaces the default text for a lost response. That text asks the user to retry, and he could then pay again.
      if (screen.checkSuccess(response, { textIfLost: '正在开通店铺，请稍候' })) return
      while (response?.res !== 's') {
        await screen.wait(1_500)
        response = await flushRole()
      }
    },
  }
}
