import type { Context, Hono } from 'hono'
import type { OrderPicture } from '../../src/trade/order/record'
import { showsVoucher } from '../../src/trade/order/state'
import { ok, refuseWith, type World } from '../world/world'
import { withTrade } from './orders'

/** Uploaded files, keyed by the last part of their URL. */
const files = () => new Map<string, File>()

/** Stores an uploaded file, and returns the path from which the app can load it. */
export function keepFile(world: World, file: File): string {
  const name = `${world.newId()}.png`
  world.data(files).set(name, file)
  return `/icorder/file/${name}`
}
export const isPicture = (sent: unknown): sent is File => sent instanceof File && sent.type.startsWith('image/')

/**
 * Routes for an order's pictures. The group of a picture (`p_group`) tells what it shows. 0: proof of the buyer's bank
 * transfer. 1 to 6: shipped goods. 11 to 16: returned goods. 17: reason for a return. 20 to 22: disputes.
 */
export function orderPictureRoutes(app: Hono, world: World): void {
  const withFullUrls = (c: Context, pictures: OrderPicture[]) =>
    pictures.map((picture) => ({ ...picture, url_pic: new URL(picture.url_pic, c.req.url).href }))

  app.get('/icorder/pics/:id', (c) =>
    withTrade(c, world, ({ pictures }) => {
      const proof = pictures.filter(({ p_group }) => p_group)
      return ok(c, withFullUrls(c, proof))
    }),
  )
  app.get('/icorder/pics/:id/:group', (c) =>
    withTrade(c, world, ({ pictures }) => {
      const group = pictures.filter(({ p_group }) => p_group === Number(c.req.param('group')))
      return ok(c, withFullUrls(c, group))
    }),
  )
  /**
   * Returns the photos of all disputes about an order, numbered by `index_pic`. 1 to 4: the buyer's dispute. 5 to 8:
   * the seller's dispute against a return. 9 to 12: his dispute about the returned goods.
   */
  app.get('/icorder/dispute/pics/:id', (c) =>
    withTrade(c, world, ({ pictures }) => {
      const proof = pictures.filter(({ p_group }) => p_group >= 20 && p_group <= 22)
      return ok(
        c,
        withFullUrls(c, proof).map(({ p_group, p_index, url_pic }) => ({
          index_pic: (p_group - 20) * 4 + p_index,
          name_pic: url_pic,
          url_pic,
        })),
      )
    }),
  )
  /**
   * Returns the first picture of a group. Before shipment, the app asks for group 1 to get the proof of the buyer's
   * bank transfer, which is stored as group 0.
   */
  app.get('/icorder/pic/:id/:group', (c) =>
    withTrade(c, world, ({ order, pictures }) => {
      const asked = Number(c.req.param('group'))
      const group = asked === 1 && order.type_pay === 1 && showsVoucher(order) ? 0 : asked
      const [picture] = withFullUrls(
        c,
        pictures.filter(({ p_group }) => p_group === group),
      )
      return ok(c, picture)
    }),
  )

  app.post('/icorder/picfile/:id/:group/:index', async (c) => {
    const { img } = await c.req.parseBody()
    const [p_group, p_index] = [Number(c.req.param('group')), Number(c.req.param('index'))]
    // The real servers send this response as JSON text with the content type text/plain, so the sandbox does too.
    const body = await withTrade(c, world, ({ pictures }) => {
      if (!isPicture(img)) return refuseWith(c, '请上传图片')
      if (!(p_index >= 1 && p_index <= 4)) return refuseWith(c, '图片位置有误')
      const same = pictures.findIndex((one) => one.p_group === p_group && one.p_index === p_index)
      if (same >= 0) pictures.splice(same, 1)
      pictures.push({ p_group, p_index, url_pic: keepFile(world, img) })
      return ok(c)
    }).text()
    return c.text(body)
  })
  app.post('/icorder/delpic/:id/:group/:index', (c) =>
    withTrade(c, world, (trade) => {
      const [group, index] = [Number(c.req.param('group')), Number(c.req.param('index'))]
      trade.pictures = trade.pictures.filter(({ p_group, p_index }) => p_group !== group || p_index !== index)
      return ok(c)
    }),
  )
  app.get('/icorder/file/:name', (c) => {
    const file = world.data(files).get(c.req.param('name'))
    return file ? new Response(file) : c.notFound()
  })
}
