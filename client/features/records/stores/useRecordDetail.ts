import { computed, ref, shallowRef } from 'vue'
import { createLatest } from '@shared/util/latest'
import { outcomeOf } from '@/core/http'
import { sharedRecordApi } from '../api/sharedRecordApi'
import { transTaskApi } from '../api/transTaskApi'
import {
  locatorOf,
  normaliseOwnedTaskDetail,
  normaliseSharedRecordDetail,
  type RecordDetail,
} from './recordDetail'
import { isSameRecord, type RecordLocator } from './titles'

const fetchDetail = async (locator: RecordLocator): Promise<RecordDetail> =>
  locator.accessType === 'owned_task'
    ? normaliseOwnedTaskDetail(await transTaskApi.getTransTaskById(locator.taskId))
    : normaliseSharedRecordDetail(await sharedRecordApi.getSharedRecord(locator.grantId))

/** The record that is open. The last `load` or `clear` wins; an earlier load still answers its own caller. */
export function useRecordDetail() {
  // Shallow: a record may hold thousands of paragraphs.
  const detail = shallowRef<RecordDetail | null>(null)
  const loading = ref(false)
  const failure = shallowRef<unknown>()
  const error = computed(() => {
    if (failure.value === undefined) return ''
    return failure.value instanceof Error ? failure.value.message : 'load failed'
  })
  const loads = createLatest()
  /** The one that was shown before. It can still be read while the service is out of reach. */
  let former: RecordDetail | null = null

  function clear(): void {
    loads.cancel()
    former = null
    detail.value = null
    failure.value = undefined
    loading.value = false
  }

  async function fetchOrRecall(locator: RecordLocator, known: RecordDetail | null): Promise<RecordDetail> {
    try {
      return await fetchDetail(locator)
    } catch (reason) {
      if (known && outcomeOf(reason) !== 'refused' && isSameRecord(locator, locatorOf(known))) return known
      throw reason
    }
  }

  async function load(locator: RecordLocator): Promise<RecordDetail> {
    const known = detail.value ?? former
    clear()
    former = known
    const isCurrent = loads.hold()
    loading.value = true
    try {
      const loaded = await fetchOrRecall(locator, known)
      if (isCurrent()) detail.value = loaded
      return loaded
    } catch (reason) {
      if (isCurrent()) failure.value = reason
      throw reason
    } finally {
      if (isCurrent()) loading.value = false
    }
  }

  return { detail, loading, failure, error, load, clear }
}
