import type { Hono } from 'hono'
import type { World } from '../world/world'
import { couponRoutes } from './coupons'
import { storeDepositRoutes } from './deposits'
import { storeFeeRoutes } from './fees'
import { seedShops } from './seeds'
import { storeRoutes } from './stores'

/** Opening and managing a store. Uses the sample orders, so it must run after `orderRoutes`. */
export function shopRoutes(app: Hono, world: World): void {
  seedShops(world)
  for (const part of [storeRoutes, storeFeeRoutes, couponRoutes, storeDepositRoutes]) part(app, world)
}
