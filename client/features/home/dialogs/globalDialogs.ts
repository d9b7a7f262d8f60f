import { type Component, shallowReactive } from 'vue'
import { loadLater } from '@/app/kit'

/**
 * The dialogs that can open over the home screen from anywhere. An area adds its own at start-up; each
 * is loaded when its flag first asks for it, stays mounted from then on, and follows its flag by itself.
 */
export interface GlobalDialog {
  name: string
  /** Read reactively. */
  isWanted: () => boolean
  component: Component
}

export const globalDialogs = shallowReactive<GlobalDialog[]>([])

export function addGlobalDialog(name: string, isWanted: () => boolean, load: () => Promise<Component>): void {
  if (globalDialogs.some((dialog) => dialog.name === name)) return
  globalDialogs.push({ name, isWanted, component: loadLater(load) })
}
