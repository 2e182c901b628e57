import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { usePhone } from './phone'

const phone = usePhone()
const ROUTE = '/components/cropper/cropper?name=goods_img&upload_url='

/** Red on the left, blue on the right. */
const picture = {
  name: 'chip.svg',
  mimeType: 'image/svg+xml',
  buffer: Buffer.from(
    '<svg xmlns="http://www.w3.org/2000/svg" width="1200" height="800"><path fill="red" d="M0 0h600v800H0z"/><path fill="blue" d="M600 0h600v800H600z"/></svg>',
  ),
}

async function choose(page: Page, file: typeof picture): Promise<void> {
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: '重新选择图片' }).click()
  await (await chooser).setFiles(file)
}

async function drag(page: Page, from: { x: number; y: number }, dx: number, dy: number): Promise<void> {
  await page.mouse.move(from.x, from.y)
  await page.mouse.down()
  await page.mouse.move(from.x + dx, from.y + dy, { steps: 5 })
  await page.mouse.up()
}

test('a picture is cut, uploaded to the main server alone, and kept there as it was cut', async () => {
  const page = await phone.open('seller', `${ROUTE}https://elsewhere.example/goods/pic/77/1`)
  const upload = page.getByRole('button', { name: '点击上传图片' })
  await choose(page, { ...picture, buffer: Buffer.from('no picture') })
  await page.getByText('图片无法读取').waitFor()
  await choose(page, picture)

  // The picture takes 375 × 250 of the screen, the box at first all but 50 of each side.
  const box = page.locator('.box')
  const at = (await box.boundingBox())!
  expect(at).toMatchObject({ x: 50, width: 275, height: 150 })
  await drag(page, { x: at.x, y: at.y + 75 }, 150, 0)
  await drag(page, { x: at.x + 200, y: at.y + 75 }, 400, 0)
  expect(await box.boundingBox()).toEqual({ ...at, x: 250, width: 125 })

  await phone.next('/goods/pic/77/1', { body: { res: 'f', msg: '图片尺寸不符' } })
  await upload.click()
  await page.getByRole('dialog').getByText('图片尺寸不符').waitFor()
  await page.getByRole('button', { name: '确定' }).click()
  await upload.click()
  await page.locator('.screen.root:not(.under)').waitFor()

  const colour = await page.evaluate(async () => {
    const kept = await createImageBitmap(await (await fetch('/goods/pic/77/1')).blob())
    const pen = new OffscreenCanvas(1, 1).getContext('2d')!
    pen.drawImage(kept, 0, 0, 1, 1)
    return { width: kept.width, height: kept.height, blue: pen.getImageData(0, 0, 1, 1).data[2]! > 240 }
  })
  expect(colour).toEqual({ width: 1000, height: 1000, blue: true })
})
