import type { Context, Hono } from 'hono'
import type { OrderPicture } from '../../src/trade/order/record'
import { showsVoucher } from '../../src/trade/order/state'
import { ok, refuseWith, type World } from '../world/world'
import { withTrade } from './orders'

/** Uploaded files, keyed by the last part of their URL. */
const files = () => new Map<string, File>()

/** Stores an uploaded file, and returns its path. */
export function keepFile(world: World, file: File): string {
  const name = `${world.newId()}.png`
  world.data(files).set(name, file)
  return `/icorder/file/${name}`
}
export const isPicture = (sent: unknown): sent is File => sent instanceof File && sent.type.startsWith('image/')

/** Pictures of orders. Groups: 1 to 6 shipped goods, 11 to 16 returned goods, 17 return reason, 20 to 22 disputes. */
export function orderPictureRoutes(app: Hono, world: World): void {
  /** Returns the pictures with full URLs. */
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
  /** Returns the photos of all disputes. `index_pic` is 1 to 4 in the first group, 5 to 8 in the second, and so on. */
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
  /** Returns one picture of a group. Before an order is shipped, group 1 is the proof of the buyer's transfer. */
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
    // The real servers also send this JSON as plain text, not as application/json.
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
