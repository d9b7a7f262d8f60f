import { until } from '@vueuse/core'
import { onScopeDispose, type Ref, ref, watch } from 'vue'
import { outcomeOf } from '@/core/http'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import { createLatest } from '@shared/util/latest'

export interface LimitFormOptions<Limit> {
  isOpen: Ref<boolean>
  /** Why there is nothing to load, if so. */
  obstacle?(): string | undefined
  fetch(): Promise<Limit>
  fill(limit: Limit): void
  /** Also after a dialog that may have saved it without an answer. */
  onSaved(): void
}

/** What both limit dialogs do: load at every opening, and save nothing until that has succeeded. */
export function useLimitForm<Limit>({ isOpen, obstacle, fetch, fill, onSaved }: LimitFormOptions<Limit>) {
  const isLoading = ref(false)
  const isLoaded = ref(false)
  const isSaving = ref(false)
  const error = ref('')
  const latest = createLatest()

  async function load(): Promise<void> {
    const isCurrent = latest.begin()
    isLoaded.value = isSaving.value = false
    error.value = obstacle?.() ?? ''
    isLoading.value = !error.value
    if (error.value) return
    try {
      const limit = await fetch()
      if (!isCurrent()) return
      fill(limit)
      isLoaded.value = true
    } catch (failure) {
      console.error('Failed to fetch usage limit:', failure)
      if (isCurrent()) error.value = t('organization.memberUsageLimit.loadFailed')
    } finally {
      if (isCurrent()) isLoading.value = false
    }
  }

  async function save(send: () => Promise<unknown>): Promise<void> {
    if (!isOpen.value || !isLoaded.value || isSaving.value) return
    const isCurrent = latest.hold()
    isSaving.value = true
    error.value = ''
    try {
      await send()
      if (!isCurrent()) return
      toast.success(t('common.success'))
      isOpen.value = false
      onSaved()
    } catch (failure) {
      console.error('Failed to set usage limit:', failure)
      if (!isCurrent()) return
      error.value = t('organization.memberUsageLimit.saveFailed')
      if (outcomeOf(failure) !== 'refused') void until(isOpen).toBe(false).then(onSaved)
    } finally {
      if (isCurrent()) isSaving.value = false
    }
  }

  watch(isOpen, (open) => (open ? load() : latest.cancel()), { immediate: true })
  onScopeDispose(latest.cancel)
  return { isLoading, isLoaded, isSaving, error, load, save }
}
