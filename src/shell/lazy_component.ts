import { type Component, defineAsyncComponent } from 'vue'
import { retryImport } from './retry_import'
import { whenAllRegistered } from './route_registry'

/** Returns a component whose code loads when it is first shown, but not before the CSS that all screens share. */
export const lazyComponent = <T extends Component>(load: () => Promise<{ default: T }>) =>
  defineAsyncComponent(() => retryImport(() => whenAllRegistered().then(load)))
