import type { Hono } from 'hono'
import type { World } from '../world/world'
import { bankCertificationRoutes } from './bank_certification'
import { olderCertificationRoutes } from './older_certification'
import { seedCertifications } from './seeds'

/** How companies prove who they are: through the partner bank, and the older way. */
export function certificationRoutes(app: Hono, world: World): void {
  seedCertifications(world)
  bankCertificationRoutes(app, world)
  olderCertificationRoutes(app, world)
}
