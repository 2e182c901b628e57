import '../../src/main'
import { register, TABS } from '../../src/shell/registry'
import type { Path } from '../../src/shell/routes'

// The shared widgets side by side, on a screen that the shipped app hasn't got.
register({ ['/gallery' as Path]: { title: '控件', view: () => import('./gallery.vue') } }, TABS.personal)
