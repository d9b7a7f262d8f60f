import { type Component, shallowReactive } from 'vue'
import type { RouteName } from '@/core/routes'
import { useUiStore } from '@/core/ui'
import { loadDialog, loadLater } from '../loadLater'

type UiState = ReturnType<typeof useUiStore>['$state']
type Flag = { [Name in keyof UiState]: UiState[Name] extends boolean ? Name : never }[keyof UiState]

/**
 * A dialog that can be asked for from anywhere. It is loaded when it is first wanted, stays mounted from
 * then on, and follows its flag by itself.
 */
export interface GlobalDialog {
  name: string
  /** What a person's press raises. Lowered again when they don't wait for the dialog to arrive. */
  flags?: readonly Flag[]
  /** Read reactively. Beside the flags, which are reason enough. */
  isWanted?: () => boolean
  load: () => Promise<Component | { default: Component }>
  /** What it is given; read reactively. */
  props?: () => object
  /** The pages that have it; all when absent. Elsewhere a raised flag waits. */
  pages?: readonly RouteName[]
}

export const globalDialogs = shallowReactive(
  new Map<string, GlobalDialog & { isWanted: () => boolean; component: Component }>(),
)

/** For an area's `install.ts`. */
export function addGlobalDialog(dialog: GlobalDialog): void {
  const { name, flags = [], isWanted, load } = dialog
  const isAskedFor = (): boolean => flags.some((flag) => useUiStore()[flag])
  function forget(): void {
    const ui = useUiStore()
    for (const flag of flags) ui[flag] = false
  }
  globalDialogs.set(name, {
    ...dialog,
    isWanted: () => isAskedFor() || isWanted?.() === true,
    component: flags.length > 0 ? loadDialog(load, { isOpen: isAskedFor, close: forget }) : loadLater(load),
  })
}
