import { useZIndex } from 'element-plus/es/hooks/use-z-index/index.mjs'
import { computed, inject, type ComputedRef, type InjectionKey, type Ref } from 'vue'

const FIRST_DIALOG_LAYER = 3000
const STEP = 2

/** The layer of the nearest surface; menus and tooltips inside it open one above. */
export const DIALOG_Z_INDEX_KEY: InjectionKey<Readonly<Ref<number>>> = Symbol('dialogZIndex')

let counter = FIRST_DIALOG_LAYER

/**
 * The layer of a dialog that opens now: above every dialog before it, above what Element Plus
 * has opened, and above the surface that it was opened from.
 */
export function nextDialogLayer(lowest: number | undefined, enclosing: number | undefined): number {
  const floor = Math.max(lowest ?? 0, FIRST_DIALOG_LAYER, enclosing === undefined ? 0 : enclosing + 1)
  counter = Math.max(counter + STEP, useZIndex().nextZIndex(), floor)
  document.documentElement.style.setProperty('--app-dialog-z-index', String(counter))
  return counter
}

/** Layer for menus and tooltips of the caller; undefined outside any dialog. */
export function useDialogPopperZIndex(): ComputedRef<number | undefined> {
  const layer = inject(DIALOG_Z_INDEX_KEY, undefined)
  return computed(() => layer && layer.value + 1)
}
