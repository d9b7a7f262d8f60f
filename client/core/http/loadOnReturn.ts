import { watch } from 'vue'
import { watchServiceReturn } from './serviceReturn'

/** For what has no button beside it to load it again: it comes once the service can be reached. */
export function loadOnReturn(hasFailed: () => boolean, load: () => unknown): void {
  watch(hasFailed, (failed, _before, onCleanup) => {
    if (failed) onCleanup(watchServiceReturn(() => void load()))
  })
}
