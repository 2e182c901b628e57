import '../../src/main'
import { register, TABS } from '../../src/shell/registry'

// The shared widgets side by side, on a screen that the shipped app hasn't got.
register([{ path: '/gallery', title: '控件', view: () => import('./gallery.vue') }], TABS.personal)
