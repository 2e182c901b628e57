import type { Hono } from 'hono'
import type { World } from '../world/world'
import { couponRoutes } from './coupons'
import { storeDepositRoutes } from './deposits'
import { storeFeeRoutes } from './fees'
import { seedShops } from './seeds'
import { storeRoutes } from './stores'

/**
 * Routes for opening and managing a store. Must run after `orderRoutes`, because the penalties for sample orders are
 * deducted from a sample deposit.
 */
export function shopRoutes(app: Hono, world: World): void {
  seedShops(world)
  for (const part of [storeRoutes, storeFeeRoutes, couponRoutes, storeDepositRoutes]) part(app, world)
}
