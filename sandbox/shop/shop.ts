import type { Hono } from 'hono'
import type { World } from '../world/world'
import { couponRoutes } from './coupons'
import { storeDepositRoutes } from './deposits'
import { storeFeeRoutes } from './fees'
import { seedShops } from './seeds'
import { storeRoutes } from './stores'

/** Opening a store, and looking after it. The orders must be there before. */
export function shopRoutes(app: Hono, world: World): void {
  seedShops(world)
  for (const part of [storeRoutes, storeFeeRoutes, couponRoutes, storeDepositRoutes]) part(app, world)
}
