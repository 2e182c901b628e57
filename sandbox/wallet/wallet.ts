import type { Hono } from 'hono'
import type { World } from '../world/world'
import { eAccountRoutes } from './account'
import { cardRoutes } from './cards'
import { coinRoutes } from './coins'
import { formerBankRoutes } from './former_bank'
import { seedWallets } from './seeds'
import { statementRoutes } from './statements'
import { wechatPayRoutes } from './wechat'

/**
 * Routes for cards, the e-account, coins and WeChat payments. Must run after `orderRoutes`, because the bank statements
 * contain the payments for the sample orders.
 */
export function walletRoutes(app: Hono, world: World): void {
  seedWallets(world)
  for (const part of [cardRoutes, eAccountRoutes, statementRoutes, coinRoutes, wechatPayRoutes, formerBankRoutes])
    part(app, world)
}
