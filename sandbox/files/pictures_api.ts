import type { Hono } from 'hono'
import { ok, refuseWith, type World } from '../world/world'

/**
 * Pictures that were uploaded for a lot, keyed by the id of the lot and the number of the picture: "77/1". Only browser
 * tests upload pictures here; those of the sample lots are in `auction/lot_files.ts`.
 */
const pictures = () => new Map<string, File>()

export function goodsPictureRoutes(app: Hono, world: World): void {
  app.post('/goods/pic/:id/:index', async (c) => {
    if (!world.personOf(c)) return refuseWith(c, '请先登录')
    const { goods_img } = await c.req.parseBody()
    if (!(goods_img instanceof File) || !goods_img.type.startsWith('image/')) return refuseWith(c, '请上传图片')
    world.data(pictures).set(`${c.req.param('id')}/${c.req.param('index')}`, goods_img)
    return ok(c)
  })
  app.get('/anon/goods/pics/:id', (c) => {
    const places = [...world.data(pictures).keys()].filter((place) => place.startsWith(`${c.req.param('id')}/`))
    const list = places.sort().map((place) => {
      const url_pic = `${new URL(c.req.url).origin}/goods/pic/${place}`
      return { index: Number(place.split('/')[1]), url_pic, url_pic_small: url_pic }
    })
    return ok(c, list)
  })
  app.get('/goods/pic/:id/:index', (c) => {
    const file = world.data(pictures).get(`${c.req.param('id')}/${c.req.param('index')}`)
    return file ? new Response(file) : c.notFound()
  })
}
