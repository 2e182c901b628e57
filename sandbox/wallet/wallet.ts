import type { Hono } from 'hono'
import type { World } from '../world/world'
import { eAccount } from './account'
import { cards } from './cards'
import { coins } from './coins'
import { formerBank } from './former'
import { seedWallets } from './seeds'
import { statements } from './statements'
import { wechatPay } from './wechat'

/** Money: the partner bank's side of it, and the platform's own coins. The orders must be there before. */
export function wallet(app: Hono, world: World): void {
  seedWallets(world)
  for (const part of [cards, eAccount, statements, coins, wechatPay, formerBank]) part(app, world)
}
