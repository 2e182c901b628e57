import { expect, test } from 'vitest'
import { usePhone } from './phone'

const phone = usePhone()

test('the app starts on the assistant and knows who is there', async () => {
  const page = await phone.open('buyer')
  await page.getByRole('button', { name: 'KalvoAI' }).and(page.locator('[aria-current]')).waitFor()
  await expect.poll(() => phone.received('/get/user')).not.toHaveLength(0)
  const [asked] = await phone.received('/get/user')
  expect(asked!.header).toMatchObject({ userkey: 'key-5101', 'x-requested-with': 'XMLHttpRequest' })
})
