import type { Context, Hono } from 'hono'
import type { OrderPicture } from '../../src/trade/order/record'
import { showsVoucher } from '../../src/trade/order/state'
import { ok, refuseWith, type World } from '../world/world'
import { withTrade } from './orders'

/** What was sent up, by the last part of its address. */
const files = () => new Map<string, File>()

/** Keeps what was sent up, and tells its address. */
export function keepFile(world: World, file: File): string {
  const name = `${world.newId()}.png`
  world.data(files).set(name, file)
  return `/icorder/file/${name}`
}
export const isPicture = (sent: unknown): sent is File => sent instanceof File && sent.type.startsWith('image/')

/** Pictures of orders by group and place: 1 to 6 show what was shipped, 11 to 16 what came back, 17 why. */
export function orderPictureRoutes(app: Hono, world: World): void {
  /** Their addresses are whole ones. */
  const shown = (c: Context, pictures: OrderPicture[]) =>
    pictures.map((picture) => ({ ...picture, url_pic: new URL(picture.url_pic, c.req.url).href }))

  app.get('/icorder/pics/:id', (c) =>
    withTrade(c, world, ({ pictures }) => {
      const proof = pictures.filter(({ p_group }) => p_group)
      return ok(c, shown(c, proof))
    }),
  )
  app.get('/icorder/pics/:id/:group', (c) =>
    withTrade(c, world, ({ pictures }) => {
      const group = pictures.filter(({ p_group }) => p_group === Number(c.req.param('group')))
      return ok(c, shown(c, group))
    }),
  )
  /** The photos of all disputes in one row of places: four for each kind. */
  app.get('/icorder/dispute/pics/:id', (c) =>
    withTrade(c, world, ({ pictures }) => {
      const proof = pictures.filter(({ p_group }) => p_group >= 20 && p_group <= 22)
      return ok(
        c,
        shown(c, proof).map(({ p_group, p_index, url_pic }) => ({
          index_pic: (p_group - 20) * 4 + p_index,
          name_pic: url_pic,
          url_pic,
        })),
      )
    }),
  )
  /** One picture. Before anything is shipped, the first group's is the buyer's proof of his transfer. */
  app.get('/icorder/pic/:id/:group', (c) =>
    withTrade(c, world, ({ order, pictures }) => {
      const asked = Number(c.req.param('group'))
      const group = asked === 1 && order.type_pay === 1 && showsVoucher(order) ? 0 : asked
      const [picture] = shown(
        c,
        pictures.filter(({ p_group }) => p_group === group),
      )
      return ok(c, picture)
    }),
  )

  app.post('/icorder/picfile/:id/:group/:index', async (c) => {
    const { img } = await c.req.parseBody()
    const [p_group, p_index] = [Number(c.req.param('group')), Number(c.req.param('index'))]
    // This answer is text that holds the envelope.
    const answer = await withTrade(c, world, ({ pictures }) => {
      if (!isPicture(img)) return refuseWith(c, '请上传图片')
      if (!(p_index >= 1 && p_index <= 4)) return refuseWith(c, '图片位置有误')
      const same = pictures.findIndex((one) => one.p_group === p_group && one.p_index === p_index)
      if (same >= 0) pictures.splice(same, 1)
      pictures.push({ p_group, p_index, url_pic: keepFile(world, img) })
      return ok(c)
    }).text()
    return c.text(answer)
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
