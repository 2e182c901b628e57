import type { Context, Hono } from 'hono'
import { type Notice, noticeKind } from '../../src/personal/notices/notice'
import { notices } from '../world/notices'
import { ok, refuseWith, requestFieldsOf, withSignedIn, type World } from '../world/world'
import { seedNotices } from './first_notices'
import { goodsFollowRoutes } from './follows'
import { todoRoutes } from './todo'

/** Feedback from users. `imgs` is the file name of the attached picture. */
export const complaints = (): Record<string, unknown>[] => []

/**
 * Routes for notices, followed listings, to-dos and feedback. Must run after `orderRoutes`, because some of the sample
 * notices are about the sample orders.
 */
export function personalRoutes(app: Hono, world: World): void {
  seedNotices(world)
  goodsFollowRoutes(app, world)
  todoRoutes(app, world)

  const noticesOf = (c: Context): Notice[] => world.data(notices).get(world.personOf(c)?.user.id ?? 0) ?? []

  app.get('/biz/msg/by/state', (c) =>
    withSignedIn(c, world, () =>
      ok(
        c,
        noticesOf(c).filter(({ state_msg }) => state_msg === Number(c.req.query('state'))),
      ),
    ),
  )
  app.post('/biz/msg/read/:id', (c) => {
    const notice = noticesOf(c).find(({ id }) => id === Number(c.req.param('id')))
    if (!notice) return refuseWith(c, '消息不存在')
    notice.state_msg = 2
    return ok(c)
  })
  /** Returns the number of unread notices, without those that the app hides: users could never mark them as read. */
  app.get('/biz/msg/count', (c) =>
    ok(c, noticesOf(c).filter((notice) => notice.state_msg === 1 && noticeKind(notice)).length),
  )
  /**
   * Returns why the lot in a sample notice was refused. The empty list means that the seller has corrected the lot
   * since, so the app marks the notice as read. `auction/publishing.ts` handles this request for all other lots.
   */
  app.get('/goods/rejectdetail/:id', (c) => ok(c, []))
  app.get('/purchase/reply/unread/list', (c) => ok(c, []))

  app.post('/feedback/submit', async (c) => {
    const { imgs, ...fields } = await requestFieldsOf(c)
    if (!(imgs instanceof File) || !imgs.size) return refuseWith(c, '请上传图片')
    if (!fields.type_feedback || !fields.detail_feedback) return refuseWith(c, '请填写反馈内容')
    world.data(complaints).push({ ...fields, imgs: imgs.name })
    return ok(c)
  })
}
