import type { Hono } from 'hono'
import type { World } from '../world/world'
import { couponBook } from './coupons'
import { depositLedger } from './deposits'
import { fees } from './fees'
import { seedShops } from './seeds'
import { stores } from './stores'

/** Opening a store, and looking after it. The orders must be there before. */
export function shop(app: Hono, world: World): void {
  seedShops(world)
  for (const part of [stores, fees, couponBook, depositLedger]) part(app, world)
}
