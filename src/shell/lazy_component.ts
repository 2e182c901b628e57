import { type Component, defineAsyncComponent } from 'vue'
import { retryImport } from './retry_import'
import { whenAllRegistered } from './route_registry'

/** Returns a component whose code is loaded when it is first shown, after the styles that all screens share. */
export const lazyComponent = <T extends Component>(load: () => Promise<{ default: T }>) =>
  defineAsyncComponent(() => retryImport(() => whenAllRegistered().then(load)))
