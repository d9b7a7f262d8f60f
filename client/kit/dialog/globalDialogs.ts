import { type Component, shallowReactive } from 'vue'
import type { RouteName } from '@/core/routes'
import { loadLater } from '../loadLater'

/**
 * A dialog that can be asked for from anywhere. It is loaded when it is first wanted, stays mounted from
 * then on, and follows its flag by itself.
 */
export interface GlobalDialog {
  name: string
  /** Read reactively. */
  isWanted: () => boolean
  load: () => Promise<Component | { default: Component }>
  /** What it is given; read reactively. */
  props?: () => object
  /** The pages that have it; all when absent. Elsewhere a raised flag waits. */
  pages?: readonly RouteName[]
}

export const globalDialogs = shallowReactive(new Map<string, GlobalDialog & { component: Component }>())

/** For an area's `install.ts`. */
export function addGlobalDialog(dialog: GlobalDialog): void {
  globalDialogs.set(dialog.name, { ...dialog, component: loadLater(dialog.load) })
}
