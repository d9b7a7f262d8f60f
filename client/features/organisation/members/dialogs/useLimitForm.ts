/*
 * Holds the state of a dialog that loads a limit when it opens and saves it on request. Opening
 * starts `load`, which hands the value to `fill` and unlocks `save`. Closing or disposing cancels
 * what is under way, so a late answer no longer touches the form. A save that failed without a
 * clear refusal is remembered until the dialog closes, and is then reported through `onUnsure`.
 */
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
  onSaved(): void
  /** The dialog is closed, and may have saved a limit without an answer. */
  onUnsure?(): void
}

/** What both limit dialogs do: load at every opening, and save nothing until that has succeeded. */
export function useLimitForm<Limit>(options: LimitFormOptions<Limit>) {
  const { isOpen, obstacle, fetch, fill, onSaved, onUnsure } = options
  const isLoading = ref(false)
  const isLoaded = ref(false)
  const isSaving = ref(false)
  const error = ref('')
  const latest = createLatest()
  let isUnsure = false

  async function load(): Promise<void> {
    const isCurrent = latest.begin()
    isLoaded.value = isSaving.value = isUnsure = false
    // An obstacle is shown as the error and nothing is fetched. `isLoaded` stays false, which also
    // blocks saving.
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
    // Ignores a second click while a save is running, and a form that was never filled.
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
      // A refusal means nothing was stored. After any other failure the limit may have been, and a
      // later refusal doesn't settle that earlier doubt.
      isUnsure ||= outcomeOf(failure) !== 'refused'
    } finally {
      if (isCurrent()) isSaving.value = false
    }
  }

  function leave(): void {
    latest.cancel()
    if (isUnsure) onUnsure?.()
  }

  watch(isOpen, (open) => (open ? load() : leave()), { immediate: true })
  onScopeDispose(latest.cancel)
  return { isLoading, isLoaded, isSaving, error, load, save }
}
