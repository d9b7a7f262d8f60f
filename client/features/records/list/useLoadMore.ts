import { useEventListener, useThrottleFn } from '@vueuse/core'
import { type Ref, watch } from 'vue'

const NEAR_END_PX = 50
const INTERVAL_MS = 200

interface LoadMoreOptions {
  rowCount(): number
  canLoad(): boolean
  load(): unknown
}

/** Asks for the next page near the end of the list, also when the list is too short to scroll. */
export function useLoadMore(list: Readonly<Ref<HTMLElement | null>>, options: LoadMoreOptions): void {
  function loadNearEnd(): void {
    const { scrollHeight = 0, scrollTop = 0, clientHeight = 0 } = list.value ?? {}
    const isNearEnd = clientHeight > 0 && scrollHeight - scrollTop - clientHeight <= NEAR_END_PX
    if (isNearEnd && options.canLoad()) options.load()
  }
  useEventListener(list, 'scroll', useThrottleFn(loadNearEnd, INTERVAL_MS, true), { passive: true })
  // By the number of rows, not by the end of a request: one that fails would be repeated for ever.
  watch(options.rowCount, loadNearEnd, { flush: 'post' })
}
