import type { Hono } from 'hono'
import type { World } from '../world/world'
import { bankCertificationRoutes } from './bank_certification'
import { olderCertificationRoutes } from './older_certification'
import { seedCertifications } from './seeds'

/** Adds the routes for both ways to certify a company: by the partner bank, and the older one with a test transfer. */
export function certificationRoutes(app: Hono, world: World): void {
  seedCertifications(world)
  bankCertificationRoutes(app, world)
  olderCertificationRoutes(app, world)
}
