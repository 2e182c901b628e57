import type { Page } from 'playwright-core'
import { fillByPlaceholder, press, topScreen } from './phone'

export const PICTURE = {
  name: 'photo.png',
  mimeType: 'image/png',
  buffer: Buffer.from(
    'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
    'base64',
  ),
}

/** Uploads a picture for each of these documents, which are named by the labels of their buttons. */
export async function uploadPictures(page: Page, ...labels: string[]): Promise<void> {
  for (const label of labels) {
    const chooser = page.waitForEvent('filechooser')
    await press(page, label)
    await (await chooser).setFiles(PICTURE)
    await topScreen(page).getByRole('button', { name: label }).locator('img').waitFor()
  }
}

export async function fillByLabel(page: Page, entries: Record<string, string>): Promise<void> {
  for (const [label, text] of Object.entries(entries)) await topScreen(page).getByLabel(label).fill(text)
}

/** Fills in the bank card form of a company and submits it. */
export async function bindCard(page: Page, company: string, number: string): Promise<void> {
  await fillByLabel(page, { 企业账户名称: company, 企业银行卡号: number, 预留手机号: '13800007704' })
  await fillByLabel(page, { 支行名称: '南油支行', 身份证号: '44030119880101001X' })
  await topScreen(page)
    .getByRole('button', { name: /^开户行/ })
    .click()
  await topScreen(page).getByRole('radio', { name: '招商银行' }).click()
  await press(page, '确定选择')
  await press(page, '下一步')
}

/** Fills in a company's certification form. `given`, keyed by placeholder, adds to the texts below or replaces them. */
export async function fillCertificationForm(page: Page, given: Record<string, string>): Promise<void> {
  for (const choice of ['小型', '企业单位']) await topScreen(page).getByText(choice, { exact: true }).click()
  await fillByPlaceholder(page, {
    请输入公司简称: '栗芽',
    请输入企业邮箱: 'finance@liya.test',
    请输入注册资本: '5000000',
    请输入营业执照统一社会信用代码: '91440300MA00000125',
    请输入营业执照住所: '芯桥路18号云栈大厦502室',
    请输入法人姓名: '陈立群',
    请输入法人联系电话: '13800007704',
    请输入法人身份证号: '44030119880101001X',
    请输入法人邮箱: 'chen@liya.test',
    请输入企业银行卡号: '755900018210806',
    请输入开户许可证核准号: 'J5840012345601',
    ...given,
  })
  for (const date of ['营业期限成立日期', '法人身份证起止日期：起始日期']) {
    await press(page, date)
    await press(page, '确定')
  }
  for (const end of [0, 0]) await topScreen(page).getByRole('button', { name: '切换为 长期有效' }).nth(end).click()
  await uploadPictures(page, '营业执照照片上传营业执照', '法人身份证照片身份证人像面', '法人身份证照片身份证国徽面')
}
