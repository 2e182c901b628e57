import { useScreen } from '../../shell/navigation'
import { askOwnCompanyResponse, NOT_KNOWN } from '../../shell/signed_in_user'
import type { Store } from '../../trade/store/store'
import { askStore, createStore, flushRole } from '../api'

/** What both the choice of a package and its payment do on the way to an open store. */
export function useStoreOpening() {
  const screen = useScreen()

  /** The company of who pays; it is told why it can't be had. */
  async function companyOf() {
    const answer = await screen.ifStillHere(askOwnCompanyResponse())
    if (!screen.checkSuccess(answer)) return undefined
    if (!answer.data) screen.showBanner('请先完成实名认证')
    return answer.data
  }

  return {
    companyOf,

    /** The company's store, whose record is made where there is none yet. If it can't be had, why has been said. */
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
     * Gives the company what a store may do. The store has been paid for, so this goes on until it is done, and a failure
     * is told only once.
     */
    async refreshRoles(): Promise<void> {
      let response = await flushRole()
      // "Try again" would make him pay again.
      if (screen.checkSuccess(response, { textIfLost: '正在开通店铺，请稍候' })) return
      while (response?.res !== 's') {
        await screen.wait(1_500)
        response = await flushRole()
      }
    },
  }
}
