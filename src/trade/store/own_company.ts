import { ref } from 'vue'
import type { Screen } from '../../shell/navigation'
import { askOwnCompany, askSignedInUser, NOT_KNOWN } from '../../shell/signed_in_user'

/** Returns the id of the user's company, or an empty text if he has none. Reloads the id whenever the screen shows. */
export function useOwnCompanyId(screen: Screen) {
  const company_id = ref('')
  screen.on('show', async () => {
    const user = await askSignedInUser()
    if (user === NOT_KNOWN) return
    const company = user && (await askOwnCompany())
    if (company !== NOT_KNOWN) company_id.value = company ? String(company.company_id) : ''
  })
  return company_id
}
