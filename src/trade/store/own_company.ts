import { ref } from 'vue'
import type { Screen } from '../../shell/navigation'
import { askCompany, askUser, unknown } from '../../shell/who'

/** The company of who looks on, whose store opens as its owner sees it. Asked for whenever the screen is shown. */
export function useOwnCompany(screen: Screen) {
  const company_id = ref('')
  screen.on('show', async () => {
    const user = await askUser()
    if (user === unknown) return
    const company = user && (await askCompany())
    if (company !== unknown) company_id.value = company ? String(company.company_id) : ''
  })
  return company_id
}
