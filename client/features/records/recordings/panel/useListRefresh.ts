import { useEventListener } from '@vueuse/core'
import { watch } from 'vue'
import { useLocalRecordingsStore } from '../store'

/** Lists again when a recording begins or ends, and when the user is back: files may have been moved. */
export function useListRefresh(): void {
  const store = useLocalRecordingsStore()
  const isVisible = (): boolean => document.visibilityState === 'visible'
  let isStale = !isVisible() || !document.hasFocus()

  function onReturn(): void {
    if (!isStale || !isVisible()) return
    isStale = false
    void store.refresh(false)
  }

  watch(
    () => store.libraryRevision,
    () => isVisible() && store.refresh(false),
  )
  useEventListener(window, 'blur', () => (isStale = true))
  useEventListener(window, 'focus', onReturn)
  useEventListener(document, 'visibilitychange', () => (isVisible() ? onReturn() : (isStale = true)))
}
