import '../../src/main'
import { registerRoutes, TABS } from '../../src/shell/route_registry'
import type { Path } from '../../src/shell/routes'

// The shared widgets side by side, on a screen that the shipped app hasn't got.
registerRoutes({ ['/gallery' as Path]: { title: '控件', view: () => import('./gallery.vue') } }, TABS.personal)
