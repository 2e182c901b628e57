import '../../src/main'
import { registerRoutes, TABS } from '../../src/shell/route_registry'
import type { Path } from '../../src/shell/routes'

// The gallery shows all shared widgets on one screen. It exists only in development and in tests.
registerRoutes({ ['/gallery' as Path]: { title: '控件', view: () => import('./gallery.vue') } }, TABS.personal)
