import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { usePhone, waitForScreen } from './phone'

const phone = usePhone()

/** A picture whose left half is red and whose right half is blue. */
const PICTURE =
  '<svg xmlns="http://www.w3.org/2000/svg" width="1200" height="800"><path fill="red" d="M0 0h600v800H0z"/><path fill="blue" d="M600 0h600v800H600z"/></svg>'

async function choose(page: Page, button: string, text: string, name = 'chip.svg'): Promise<void> {
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: button }).click()
  const mimeType = name.endsWith('.svg') ? 'image/svg+xml' : 'application/pdf'
  await (await chooser).setFiles({ name, mimeType, buffer: Buffer.from(text) })
}

async function drag(page: Page, x: number, y: number, dx: number): Promise<void> {
  await page.mouse.move(x, y)
  await page.mouse.down()
  await page.mouse.move(x + dx, y, { steps: 5 })
  await page.mouse.up()
}

test('a picture is cropped, uploaded to the main server only, and stored there as it was cropped', async () => {
  const page = await phone.open('seller', '/gallery')
  await choose(page, '裁切图片', PICTURE)

  // The picture is shown with 375 × 250 pixels. At first, the crop box leaves out 50 pixels on each side.
  const box = page.locator('.box')
  await box.waitFor()
  await page.waitForTimeout(300) // until the screen has slid in
  const at = (await box.boundingBox())!
  expect(at).toMatchObject({ x: 50, width: 275, height: 150 })
  await drag(page, at.x, at.y + 75, 150)
  await drag(page, at.x + 200, at.y + 75, 400)
  expect(await box.boundingBox()).toEqual({ ...at, x: 250, width: 125 })

  const upload = page.getByRole('button', { name: '点击上传图片' })
  await phone.mockResponse('/goods/pic/77/1', { body: { res: 'f', msg: '图片尺寸不符' } })
  await upload.click()
  await page.getByRole('dialog').getByText('图片尺寸不符').waitFor()
  await page.getByRole('button', { name: '确定' }).click()
  await upload.click()
  await page.getByRole('button', { name: '裁切图片' }).waitFor()

  const kept = await page.evaluate(async () => {
    const picture = await createImageBitmap(await (await fetch('/goods/pic/77/1')).blob())
    const pen = new OffscreenCanvas(1, 1).getContext('2d')!
    pen.drawImage(picture, 0, 0, 1, 1)
    return { width: picture.width, height: picture.height, blue: pen.getImageData(0, 0, 1, 1).data[2]! > 240 }
  })
  expect(kept).toEqual({ width: 1000, height: 1000, blue: true })
})

test("a picture that can't be loaded shows a placeholder, and is loaded again when the user returns", async () => {
  const page = await phone.open('buyer')
  await page.route('**/0001.jpg', (route) => route.abort())
  await page.evaluate(() => (location.hash = '/moduleIC/pages/goods/preview'))
  const picture = page.getByAltText('标价明细表 第1页')
  await expect.poll(() => picture.getAttribute('src')).toMatch(/^data:image/)
  expect(await picture.evaluate((img: HTMLImageElement) => img.complete && img.naturalWidth > 0)).toBe(true)
  await page.unroute('**/0001.jpg')
  await page.evaluate(() => (location.hash = '/moduleIC/pages/goods/goods_details?id=30001'))
  await waitForScreen(page, '商品详情')
  await page.goBack()
  await expect.poll(() => picture.getAttribute('src')).toMatch(/0001/)
})

test("if there is no picture to crop, or it can't be read, the user can choose another one", async () => {
  const page = await phone.open('seller', '/components/cropper/cropper')
  await choose(page, '重新选择图片', 'no picture')
  await page.getByText('图片无法读取').waitFor()
  await choose(page, '重新选择图片', PICTURE)
  await page.locator('.box').waitFor()
})

test('a document counts as uploaded only if the server has accepted it, and only one download runs at a time', async () => {
  const page = await phone.open('seller', '/gallery')
  await phone.mockResponse('/ic/attachment/77', { body: { res: 'f', msg: '文件过大' } })
  await choose(page, '上传文件', '%PDF', '规格书 1.pdf')
  await page.getByText('文件过大').waitFor()
  await phone.mockResponse('/ic/attachment/77', { body: { res: 's' } })
  await choose(page, '上传文件', '%PDF', '规格书 1.pdf')
  await page.getByText('{"res":"s","fileName":"规格书 1.pdf","data":{"id":"77","statusCode":200}}').waitFor()
  const [, taken] = await phone.requestsTo('/ic/attachment/77')
  expect(taken!.body).toMatchObject({ file_pdf: { size: 4 } })

  await page.route('**/kalvo.svg', async (route) => {
    await new Promise((done) => setTimeout(done, 300))
    await route.fulfill({ status: 404 })
  })
  await page.getByRole('button', { name: '下载文件' }).dblclick()
  await page.getByText('还有个文件玩命处理中，请稍候..').waitFor()
  await page.getByText('{"res":"f","msg":"下载失败"}').waitFor()
})
