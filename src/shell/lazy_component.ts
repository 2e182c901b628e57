import { type Component, defineAsyncComponent } from 'vue'
import { retryImport } from './retry_import'
import { ensureAllRegistered } from './route_registry'

/**
 * Returns a component whose code loads when it is first shown. Waits for the CSS that all screens share, because the
 * component would look broken without it.
 */
export const lazyComponent = <T extends Component>(load: () => Promise<{ default: T }>) =>
  defineAsyncComponent(() => retryImport(() => ensureAllRegistered().then(load)))
