import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { screens } from '../src/certification/screens'
import { bindCard, fillByLabel, fillCertificationForm, PICTURE, uploadPictures } from './certification_form'
import { testEveryScreen } from './every_screen'
import { fillByPlaceholder, loseResponse, press, topScreen, usePhone, waitForBanner, waitForScreen } from './phone'

const phone = usePhone()
testEveryScreen(phone, Object.keys(screens))

const CERT = '/moduleAuction/pages/cert/'
const RUN = `${CERT}cert_apply_process_company`
const answer = (page: Page, name: string) => page.getByRole('dialog').getByRole('button', { name }).click()
const lastCode = () => phone.world().codes[0]!.code
const step = (page: Page, name: string) => topScreen(page).locator('.steps .now', { hasText: name }).waitFor()

/** Ends the review in the sandbox, and moves the page's clock on, so that the app asks for the result. */
async function endReview(page: Page): Promise<void> {
  await phone.ask('/sandbox/clock', { advance: 10_000 })
  await page.clock.fastForward(31_000)
}

/** Acts as if the user returned from another app. */
const comeBack = (page: Page) => page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))

test('a company can be certified with a bank card, a test transfer, documents, a review, and a contract signed on the PC', async () => {
  const page = await phone.open('newcomer', `${CERT}cert_apply_new`)
  await page.clock.install()
  await topScreen(page).getByText('完全免费').waitFor()
  await topScreen(page)
    .getByRole('button', { name: /^实名认证/ })
    .click()
  await step(page, '绑卡')
  await bindCard(page, '深圳市栗芽电子有限公司', '755900018210806')
  await page
    .getByText('您当前绑定的为公账卡，绑定成功后将无法更换为私账卡，且后续只能进行企业实名，是否确认绑定？')
    .waitFor()
  await answer(page, '确定')
  await step(page, '绑卡验证')
  await topScreen(page).getByText('755900018210806').waitFor()
  await fillByPlaceholder(page, { '请输入账户收到的验证金金额, 例如:0.04': '9.99' })
  await press(page, '确认提交')
  await waitForBanner(page, '验证金额不正确')
  await fillByPlaceholder(page, { '请输入账户收到的验证金金额, 例如:0.04': `${lastCode()} ` })
  await press(page, '确认提交')

  await step(page, '提交资料')
  // The message about the wrong amount must disappear with the step to which it belongs, not only after ten seconds.
  await topScreen(page).getByText('验证金额不正确').waitFor({ state: 'hidden', timeout: 3_000 })
  await press(page, '下一步')
  await waitForBanner(page, '请选择企业规模')
  await fillCertificationForm(page, {
    请输入与营业执照一致的公司全称: '深圳市 栗芽电子(福田)有限公司',
    请输入营业执照统一社会信用代码: '91440300MA0000012',
  })
  await press(page, '下一步')
  await waitForBanner(page, '社会信用代码长度必须为18位')
  await fillByPlaceholder(page, { 请输入营业执照统一社会信用代码: '91440300MA00000125' })
  await press(page, '下一步')

  await topScreen(page).getByText('深圳市栗芽电子（福田）有限公司').waitFor()
  const [batch] = await phone.requestsTo('/zj/files')
  expect((batch!.body.imageInfos as { imageType: number }[]).map(({ imageType }) => imageType)).toEqual([20, 10, 11])
  const [saved] = await phone.requestsTo('/zj/add/update/cert')
  expect(saved!.body).toMatchObject({ userType: 12, allLicenceExpiryDate: '99991231' })

  await press(page, '提交审核')
  await topScreen(page).getByText('(预计一个工作日完成审核)').waitFor()
  const before = (await phone.requestsTo('/')).length
  await page.clock.fastForward(31_000)
  await expect
    .poll(async () => (await phone.requestsTo('/')).slice(before).map(({ path }) => path))
    .toEqual(['/get/company', '/zj/unfinish/cert'])
  await endReview(page)
  await topScreen(page).getByText('在线签约功能，需前往PC版进行哦！').waitFor()
  await phone.ask('/sandbox/sign', { as: 'newcomer' })
  await comeBack(page)
  await topScreen(page).getByText('企业实名认证成功').waitFor()
})

test('an individual business can verify its bank card with an SMS code, and continue its saved draft later', async () => {
  const page = await phone.open('binding', RUN)
  await step(page, '绑卡验证')
  // The response to the request for a new code lacks the serial number, so the earlier code stays valid.
  await phone.mockResponse('/zj/bind/bank', { body: { res: 's', data: { status: '15', bankAccountType: '11' } } })
  await press(page, '重新发送')
  await topScreen(page)
    .getByText(/^\d\d$/)
    .waitFor()
  // After too many wrong codes, the user must bind the card again.
  const ended = { code: '2000', status: '40', message: '请重新绑定' }
  await phone.mockResponse('/zj/bind/bank/confir', { body: { res: 's', data: ended } })
  await fillByPlaceholder(page, { 请输入验证码: '000000' })
  await press(page, '确认提交')
  await waitForBanner(page, '请重新绑定')
  await press(page, '下一步')
  await answer(page, '确定')
  await step(page, '绑卡验证')
  await fillByPlaceholder(page, { 请输入验证码: lastCode() })
  await page.route('**/zj/bind/bank/confir', loseResponse, { times: 1 })
  await press(page, '确认提交')

  await step(page, '提交资料')
  await fillByPlaceholder(page, { 请输入营业执照名称: '苏州市工业园区予白电子商行', 请输入法人联系电话: '1550000228' })
  await uploadPictures(page, '营业执照照片上传营业执照')
  await press(page, '保存草稿')
  await waitForBanner(page, '请正确输入11位的法人联系电话')
  await fillByPlaceholder(page, { 请输入法人联系电话: '15500002283' })
  await press(page, '保存草稿')
  await waitForBanner(page, '保存草稿成功，照片未保存')
  expect(await phone.requestsTo('/zj/files')).toEqual([])

  const later = await phone.open('binding', RUN)
  await step(later, '提交资料')
  await waitForBanner(later, '根据《中华人民共和国网络安全法》')
  expect(await topScreen(later).getByPlaceholder('请输入营业执照名称').inputValue()).toBe('苏州市工业园区予白电子商行')
  await fillByPlaceholder(later, {
    请输入统一社会信用代码: '92320500MA00000125',
    请输入营业执照住所: '芯桥路18号云栈大厦502室',
    请输入法人姓名: '阿依古丽·买买提',
    请输入法人身份证号: '44030119880101001X',
    请输入法人邮箱: 'jiang@yubai.test',
    请输入个人银行卡号: '6221886000113302914',
  })
  for (const date of ['营业期限成立日期', '营业期限截止日期', '法人身份证有效期起始日期', '法人身份证有效期截止日期']) {
    await press(later, date)
    await press(later, '确定')
  }
  await uploadPictures(later, '营业执照照片上传营业执照', '法人身份证照片身份证人像面', '法人身份证照片身份证国徽面')
  await press(later, '下一步')
  await press(later, '提交审核')
  await topScreen(later).getByText('(预计10分钟左右完成审核)').waitFor()
})

test.each([
  ['15', '12'],
  ['18', '11'],
])(
  "a bank card with status %s and type %s can't be verified, so the user must add it again, with its data filled in",
  async (status, kind) => {
    const card = { status, bankAccountType: kind, bindingTxSN: 'BD7', bankAccountNumber: 62218860001133, bankID: '105' }
    const more = { bankAccountName: '江予白', bankPhoneNumber: '15500002283', branchName: '苏州园区支行' }
    const data = [{ ...card, ...more, credentialNumber: '44030119880101001X' }]
    await phone.mockResponse('/zj/bind/bank/curuser', { body: { res: 's', data } })
    const page = await phone.open('newcomer', RUN)
    await step(page, '绑卡')
    await press(page, '下一步')
    await answer(page, '确定')
    await expect
      .poll(async () => (await phone.requestsTo('/zj/bind/bank')).at(-1)!.body)
      .toMatchObject({ bankAccountNumber: 62218860001133, bankAccountType: kind })
  },
)

test('a link in the reasons for a refused certification opens outside the app', async () => {
  const refuse_details = '<a href="https://kalvo.example/help">重新填写</a>'
  await phone.mockResponse('/cert/state', {
    body: { res: 's', cert: { id: 1, identify_state: -1, refuse_details } },
    times: 9,
  })
  const page = await phone.open('newcomer', '/moduleAuction/pages/cert/cert_apply_process')
  await page.context().route('https://kalvo.example/**', (route) => route.fulfill({ body: '' }))
  const opened = page.context().waitForEvent('page')
  await page.getByRole('link', { name: '重新填写' }).click()
  expect((await opened).url()).toContain('kalvo.example')
  await page.getByText('审核被拒！').waitFor()
})

test('a refused certification shows the reason, and can be submitted again with new pictures', async () => {
  const page = await phone.open('returned', RUN)
  await topScreen(page).getByText('审核失败原因：营业执照照片不清晰，请重新拍摄后上传').waitFor()
  await press(page, '返回修改')
  const chooser = page.waitForEvent('filechooser')
  await press(page, '营业执照照片上传营业执照')
  await page.getByText('其他已上传的照片需要重新上传').waitFor()
  await answer(page, '确定')
  await (await chooser).setFiles(PICTURE)
  await press(page, '下一步')
  await waitForBanner(page, '请上传法人身份证照片国徽面')
  await uploadPictures(page, '法人身份证照片身份证人像面')
  // Delays the compression of the last picture, so that the user submits the form before the picture is ready.
  await page.evaluate(() => {
    const { toBlob } = HTMLCanvasElement.prototype
    HTMLCanvasElement.prototype.toBlob = function (...given) {
      setTimeout(() => toBlob.apply(this, given), 2_000)
    }
  })
  const last = page.waitForEvent('filechooser')
  await press(page, '法人身份证照片身份证国徽面')
  await (await last).setFiles(PICTURE)
  await phone.mockResponse('/zj/files', { drop: true })
  await press(page, '下一步')
  await waitForBanner(page, '网络出错，请重试')
  await press(page, '下一步')
  await page.route('**/zj/submit/cert', loseResponse, { times: 1 })
  await press(page, '提交审核')
  await topScreen(page).getByText('正在审核中，请稍后…').waitFor()
  await phone.ask('/sandbox/clock', { advance: 10_000 })
  await comeBack(page)
  await step(page, '在线签约')
  expect(await phone.requestsTo('/zj/files')).toHaveLength(4) // loaded, upload lost, uploaded again, loaded again
})

test.each(['/zj/unfinish/cert', '/zj/files/*'])(
  'a response from %s that arrives late overwrites nothing that the user has changed in a refused certification',
  async (path) => {
    const respond = await phone.holdResponse(path)
    const page = await phone.open('returned', RUN)
    await expect.poll(() => phone.requestsTo(path.replace('*', ''))).toHaveLength(1)
    await page.evaluate(() => dispatchEvent(new Event('online'))) // makes the app send the request a second time
    await press(page, '返回修改')
    await fillByPlaceholder(page, { 请输入公司简称: '澜澜' })
    const chooser = page.waitForEvent('filechooser')
    await press(page, '营业执照照片上传营业执照')
    await answer(page, '确定')
    await (await chooser).setFiles(PICTURE)
    const licence = topScreen(page)
      .getByRole('button', { name: '营业执照照片上传营业执照' })
      .locator('img[src^="data:"]')
    await licence.waitFor()

    await respond()
    await page.waitForTimeout(500)
    expect(await topScreen(page).getByPlaceholder('请输入公司简称').inputValue()).toBe('澜澜')
    expect(await licence.count()).toBe(1)
  },
)

test('a late response from before the submission does not end the review of a certification', async () => {
  const respond = await phone.holdResponse('/zj/unfinish/cert')
  const loseCompany = await phone.holdResponse('/get/company', { drop: true })
  const page = await phone.open('returned', RUN)
  await expect.poll(() => phone.requestsTo('/zj/unfinish/cert')).toHaveLength(1)
  await page.evaluate(() => dispatchEvent(new Event('online'))) // makes the app send both requests a second time
  await press(page, '返回修改')
  await phone.mockResponse('/get/company', { drop: true }) // the app repeats the lost request once
  await loseCompany()
  await respond()
  await expect.poll(() => phone.requestsTo('/get/company')).toHaveLength(3)
  await press(page, '下一步')
  await press(page, '提交审核')
  await step(page, '平台审核')
  await comeBack(page) // makes the app check the review
  await expect.poll(() => phone.requestsTo('/get/company')).toHaveLength(4)
  await page.waitForTimeout(300)
  expect(await topScreen(page).getByText('正在审核中，请稍后…').count()).toBe(1)
})

test('the certification opens no step before the saved documents are loaded', async () => {
  await phone.mockResponse('/zj/unfinish/cert', { drop: true })
  const page = await phone.open('draft', RUN)
  await press(page, '重新加载')
  await step(page, '提交资料')
  expect(await topScreen(page).getByPlaceholder('请输入公司简称').inputValue()).toBe('栖川')
})

test('in the older kind of certification, a company submits a form, and then verifies its account with a test transfer', async () => {
  const page = await phone.open('newcomer', `${CERT}cert_apply_process`)
  await press(page, '下一步')
  await waitForBanner(page, '请输入公司名')
  await fillByLabel(page, {
    公司名称: '深圳市海图智能设备有限公司',
    开户行及支行: '招商银行深圳分行南油支行',
    对公账号: '755900018210806',
    贵司电话: '0755-26000327',
    详细地址: '芯桥路18号云栈大厦502室',
  })
  await topScreen(page).getByText('贸易商', { exact: true }).click()
  await topScreen(page)
    .getByRole('button', { name: /^贵司地址/ })
    .click()
  await press(page, '确定')
  await press(page, '下一步')
  await waitForBanner(page, '公司名字已被占用')
  await topScreen(page).getByLabel('公司名称').fill('深圳市云枝电子有限公司')
  await press(page, '下一步')
  await step(page, '提交资料')
  await topScreen(page).getByText('安徽省-合肥市').waitFor()
  await press(page, '下一步')
  await waitForBanner(page, '提交审核成功')
  await topScreen(page).getByText('贵司对公账号（755900018210806）').waitFor()
  await phone.ask('/sandbox/clock', { advance: 10_000 })

  const later = await phone.open('newcomer', `${CERT}cert_apply_process`)
  await fillByPlaceholder(later, { '如：0.31': '9.99' })
  await press(later, '确定')
  await waitForBanner(later, '验证金额不正确')
  await fillByPlaceholder(later, { '如：0.31': lastCode() })
  await later.route('**/cert/config/money', loseResponse, { times: 1 })
  await press(later, '确定')
  await topScreen(later).getByText('实名验证通过！').waitFor()
  await waitForScreen(later, '个人资料')
  const { path, body } = (await phone.requestsTo('/cert/apply'))[0]!
  expect([path, body]).toEqual(['/cert/apply', expect.objectContaining({ tel: '0755-26000327', type: 1 })])
})

test('each wrong amount for the test transfer shows an error, and the third one freezes the account', async () => {
  const page = await phone.open('transfer', `${CERT}feedback`)
  await topScreen(page)
    .getByText(/请在1天23小时\d\d分\d\d秒内输入打款金额/)
    .waitFor()
  await topScreen(page).getByLabel('请输入打款金额').fill('0.00')
  expect(await topScreen(page).getByRole('button', { name: '确认' }).isDisabled()).toBe(true)
  await topScreen(page).getByLabel('请输入打款金额').fill('.05')
  await press(page, '确认')
  await waitForBanner(page, '验证金额不正确')
  await press(page, '确认')
  await press(page, '确认')
  await topScreen(page).getByText('该账户已被冻结，认证失败').waitFor()
})
