import { expect, test } from 'vitest'
import { usePhone } from './phone'

const phone = usePhone()

test('signing in by password, with the captcha after a failure', async () => {
  const page = await phone.open(undefined, '/pages/personal/login')
  const enter = page.getByRole('button', { name: '登录', exact: true })
  await page.getByLabel('用户名').fill('13800007704')
  await page.getByLabel('密码', { exact: true }).fill('123456')
  await enter.click()
  await page.locator('.banner', { hasText: '请输入密码，长度6位及以上' }).waitFor()

  await page.getByLabel('密码', { exact: true }).fill('wrong1')
  await enter.click()
  await page.locator('.banner', { hasText: '请同意用户协议' }).waitFor()
  await page.getByRole('checkbox', { name: '同意用户协议' }).click()
  await enter.click()
  await page.locator('.banner', { hasText: '账号或密码错误' }).waitFor()

  const read = await page.getByAltText('图形验证码').evaluate(async (picture: HTMLImageElement) => {
    const text = await (await fetch(picture.src, { cache: 'force-cache' })).text()
    return [...text.matchAll(/>(\d)<\/text>/g)].map(([, digit]) => digit).join('')
  })
  await page.getByLabel('密码', { exact: true }).fill('kalvo2026')
  await page.getByLabel('请输入验证码').fill(read)
  await enter.click()

  // Nothing lies below the sign-in screen but its tab: back there, signed in, and kept for the next start.
  await page.locator('.screen.root:not(.under)').waitFor()
  const [signIn] = (await phone.received('/user/login')).slice(-1)
  expect(signIn!.header.Cookie).toBe('')
  expect(await page.evaluate(() => localStorage.getItem('userkey'))).toBe('key-5101')
})
