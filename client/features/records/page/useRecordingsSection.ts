/** The page's second section: the sound that was kept on this device. */
import { computed, onScopeDispose, watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { useLocalRecordingsStore } from '../recordings/store'
import { firstValue } from './useRecordsEntry'

export function useRecordingsSection() {
  const route = useRoute()
  const router = useRouter()
  const recordings = useLocalRecordingsStore()

  const isWanted = computed(() => firstValue(route.query.section) === 'recordings')
  const isShown = computed(() => isWanted.value && recordings.available)

  /** Answers the failure when the address did not change. What the entry has read stays out of it. */
  function showRecords() {
    const { id: _id, sharedGrantId: _grant, tab: _tab, ...query } = route.query
    return router.replace({ query: { ...query, section: 'records' } })
  }

  watch(
    () => isWanted.value && !recordings.available,
    (isOutOfReach) => isOutOfReach && void showRecords(),
    { immediate: true },
  )
  watch(
    () => isShown.value && recordings.metadataKey,
    (key) => key && void recordings.refresh(true, true),
    { immediate: true },
  )
  watch(isShown, (shown) => shown || recordings.resetSelection())
  onScopeDispose(() => {
    recordings.resetSelection()
    if (recordings.currentId) void recordings.stop()
  })

  return { isAvailable: computed(() => recordings.available), isShown, showRecords }
}

export type RecordingsSection = ReturnType<typeof useRecordingsSection>
