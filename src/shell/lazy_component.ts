import { type Component, defineAsyncComponent } from 'vue'
import { retryImport } from './retry_import'
import { whenAllRegistered } from './route_registry'

/** A part of a screen that comes when it is first wanted, after the look that all screens share. */
export const lazyComponent = <T extends Component>(load: () => Promise<{ default: T }>) =>
  defineAsyncComponent(() => retryImport(() => whenAllRegistered().then(load)))
