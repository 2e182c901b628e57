/*
 * Serves and changes three lists kept on each lot: `pictures`, `samples` and `papers`. Reads look
 * the lot up by id and turn stored paths into full URLs for the requesting host. Uploads and
 * deletions go through `withOwnLot`, whose callback changes the lot in place, so the next read
 * shows the result.
 */
import { createHash } from 'node:crypto'
import type { Context, Hono } from 'hono'
import { isPicture, keepFile } from '../order/pictures'
import { ok, refuseWith, requestFieldsOf, type World } from '../world/world'
import { absoluteUrl, type KeptLot, lotOf } from './lots'
import { withOwnLot } from './publishing'

/**
 * Adds the routes for the files of a lot: its pictures, pictures of samples, and documents such as the list of
 * materials.
 */
export function lotFileRoutes(app: Hono, world: World): void {
  // An unknown lot is refused, but a known lot without files gives an empty list.
  const sendPartOfLot = (c: Context, of: (lot: KeptLot) => object[]) => {
    const lot = lotOf(world, c.req.param('lot'))
    return lot ? ok(c, of(lot)) : refuseWith(c, '商品不存在')
  }
  app.get('/anon/goods/pics/:lot{7\\d{4}}', (c) =>
    sendPartOfLot(c, ({ pictures }) =>
      pictures.map(({ index, url_pic }) => {
        const url = absoluteUrl(c, url_pic)
        return { index, url_pic: url, url_pic_small: url }
      }),
    ),
  )
  app.get('/anon/goods/auction/pics/:lot', (c) =>
    sendPartOfLot(c, ({ samples }) => samples.map((one) => ({ ...one, url_pic: absoluteUrl(c, one.url_pic) }))),
  )
  app.get('/anon/goods/auction/get/attachments/:lot', (c) =>
    sendPartOfLot(c, ({ papers }) => papers.map((one) => ({ ...one, url_file: absoluteUrl(c, one.url_file) }))),
  )

  /** Adds a route for an upload. Like the real servers, it sends its JSON response with the content type text/plain. */
  const upload = (path: string, field: string, file: (lot: KeptLot, sent: File, c: Context) => void) =>
    app.post(path, async (c) => {
      // The body is read before `withOwnLot` because its callback returns a response directly and
      // can't wait for the form.
      const sent = (await c.req.parseBody())[field]
      const response = withOwnLot(c, world, (lot) => {
        if (!isPicture(sent)) return refuseWith(c, '请上传图片')
        file(lot, sent, c)
        return ok(c)
      })
      // Refusals pass through here too, so the app gets them in the same form as a success.
      return c.text(await response.text())
    })

  upload('/goods/pic/:lot{7\\d{4}}/:index', 'goods_img', (lot, sent, c) => {
    const index = Number(c.req.param('index'))
    const others = lot.pictures.filter((one) => one.index !== index)
    // An upload to a used index replaces that picture. Sorting matters because `mainPictureOf`
    // takes the first entry: with indexes 2 and 3 stored, uploading index 1 changes the picture in
    // lists.
    lot.pictures = [...others, { index, url_pic: keepFile(world, sent) }].sort((a, b) => a.index - b.index)
  })
  app.post('/goods/delpic/:lot/:index', (c) =>
    withOwnLot(c, world, (lot) => {
      lot.pictures = lot.pictures.filter(({ index }) => index !== Number(c.req.param('index')))
      return ok(c)
    }),
  )

  // The route parameter is text, so it needs `Number` before the strict comparison with
  // `index_pic`.
  const without = ({ samples }: KeptLot, c: Context) =>
    samples.filter(({ index_pic }) => index_pic !== Number(c.req.param('index')))
  upload('/goods/auction/attachment/pic/:lot/:index', 'attachment_img', (lot, sent, c) => {
    const sample = { index_pic: Number(c.req.param('index')), url_pic: keepFile(world, sent), name_pic: sent.name }
    // A replaced sample moves to the end, as this list isn't sorted.
    lot.samples = [...without(lot, c), sample]
  })
  app.post('/goods/auction/del/attachment/pic/:lot/:index', (c) =>
    withOwnLot(c, world, (lot) => {
      lot.samples = without(lot, c)
      return ok(c)
    }),
  )

  upload('/goods/auction/attachment/:lot{7\\d{4}}', 'attachment_xls', async (lot, sent) => {
    const url_file = keepFile(world, sent)
    const md5_file = createHash('md5')
      .update(Buffer.from(await sent.arrayBuffer()))
      .digest('hex')
    lot.papers.push({ name_file: sent.name, md5_file, url_file })
  })
  app.post('/goods/auction/attachment/del/:lot', async (c) => {
    const { md5_file, name_file } = await requestFieldsOf(c)
    return withOwnLot(c, world, (lot) => {
      // Both hash and name must match for removal: `c1` sent with the name of `c2` removes
      // nothing, and the answer is still a success.
      lot.papers = lot.papers.filter((one) => one.md5_file !== md5_file || one.name_file !== name_file)
      return ok(c)
    })
  })
}
