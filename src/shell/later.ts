import { type Component, defineAsyncComponent } from 'vue'
import { allKnown } from './registry'
import { surely } from './surely'

/** A part of a screen that comes when it is first wanted, after the look that all screens share. */
export const later = <T extends Component>(load: () => Promise<{ default: T }>) =>
  defineAsyncComponent(() => surely(() => allKnown().then(load)))
