import type { Hono } from 'hono'
import type { World } from '../world/world'
import { formerCertification } from './former'
import { partnerCertification } from './partner'
import { seedCertifications } from './seeds'

/** How companies prove who they are: through the partner bank, and the older way. */
export function certifications(app: Hono, world: World): void {
  seedCertifications(world)
  partnerCertification(app, world)
  formerCertification(app, world)
}
