/** The record that the page shows: choosing one, its title, and what follows its deletion. */
import { computed, onScopeDispose, ref, type ShallowRef, shallowRef, watch } from 'vue'
import { useTextWithoutRecordStore } from '@/core/ending'
import { isGone, outcomeOf, serviceWords } from '@/core/http'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import type { WatchedEdit } from '../editing/editWatch'
import { locatorOf, type RecordDetail, recordSelectionFromLocator } from '../stores/recordDetail'
import { useSharedRecordStore } from '../stores/sharedRecordStore'
import { isSameRecord, ownedLocator, type RecordLocator, sharedLocator, titleStateOf } from '../stores/titles'
import { useTransTaskStore } from '../stores/transTaskStore'
import { useRecordDetail } from '../stores/useRecordDetail'
import { deletedNotice, sharedDeletedNotice } from '../stores/windowNotices'

const NO_SELECTION = { selectedTaskId: null, selectedSharedGrantId: null }

export function useOpenRecord(edit: Readonly<ShallowRef<WatchedEdit | null>>) {
  const tasks = useTransTaskStore()
  const shared = useSharedRecordStore()
  const texts = useTextWithoutRecordStore()
  const loader = useRecordDetail()
  const { detail, loading } = loader
  const locator = shallowRef<RecordLocator | null>(null)
  /** It stays until the person leaves it: they were correcting it, and the text is nowhere else. */
  const isDeleted = ref(false)
  const selection = computed(() => (locator.value ? recordSelectionFromLocator(locator.value) : NO_SELECTION))

  /** From the stores, so that a rename or an automatic title shows without a reload. */
  const title = computed(() => {
    const shown = detail.value
    if (!shown) return null
    const held =
      shown.accessType === 'owned_task'
        ? tasks.getTitleState(shown.taskId)
        : shared.getTitleState(shown.grantId)
    return held ?? titleStateOf(locatorOf(shown), { ...shown, name: shown.title }, 0)
  })

  /** One that is only shown again brings nothing new, while its folder or star may have changed since. */
  const kept = new WeakSet<RecordDetail>()
  function keepInStore(loaded: RecordDetail): void {
    if (kept.has(loaded)) return
    kept.add(loaded)
    if (loaded.accessType === 'owned_task') {
      texts.closeIfInRecord(loaded.taskId)
      // The store is for lists: it would hold on to every transcript that was ever opened.
      return tasks.upsertTasks([{ ...loaded.ownedTask, paragraphList: [], multiTargetParagraphList: [] }])
    }
    const {
      grantId,
      taskId: sourceTaskId,
      title: name,
      useCustomName,
      creditTime,
      startTime,
      endTime,
    } = loaded
    const targetLang = loaded.targetLangList[0] ?? ''
    shared.upsertRecords([
      { grantId, sourceTaskId, targetLang, name, useCustomName, creditTime, startTime, endTime },
    ])
  }

  /** Null when another record has been chosen meanwhile. Rejects when it can't be loaded. */
  async function load(wanted: RecordLocator): Promise<RecordDetail | null> {
    locator.value = wanted
    isDeleted.value = false
    tasks.selectTask(selection.value.selectedTaskId)
    const loaded = await loader.load(wanted)
    if (detail.value !== loaded) return null
    keepInStore(loaded)
    return loaded
  }

  const isOpen = (asked: RecordLocator): boolean =>
    locator.value !== null && isSameRecord(asked, locator.value)

  async function open(wanted: RecordLocator): Promise<void> {
    // Loading it again would throw away what is being edited in it.
    if (isOpen(wanted) && !loader.error.value) return
    try {
      await load(wanted)
    } catch (error) {
      console.error('[TransTask] the record was not loaded:', error)
      if (wanted.accessType !== 'owned_task' || !isGone(error)) return
      const words = serviceWords(error)
      if (words) toast.error(words)
      // They may still have it.
      void tasks.reloadLoadedViews()
    }
  }

  async function retry(): Promise<void> {
    if (locator.value) await open(locator.value)
  }

  /** Shows the record that the store has selected, unless the person has chosen one. */
  async function openSelected(): Promise<void> {
    if (!locator.value && tasks.selectedTask) await open(ownedLocator(tasks.selectedTask.id))
  }

  function close(): void {
    locator.value = null
    isDeleted.value = false
    loader.clear()
  }
  onScopeDispose(close)

  function forget(deleted: RecordLocator[]): void {
    const gone = deleted.find(isOpen)
    if (!gone) return
    // There is nowhere left to go on with them.
    if (edit.value?.isUnsaved.value) edit.value.cancel()
    close()
    if (gone.accessType === 'owned_task') void openSelected()
  }
  function forgetUnlessEdited(deleted: RecordLocator[]): void {
    if (!deleted.some(isOpen)) return
    isDeleted.value = edit.value?.isUnsaved.value === true
    if (isDeleted.value) return
    // Another record takes its place.
    toast.info(t('delete.elsewhere'))
    forget(deleted)
  }
  deletedNotice.listen(({ taskIds }) => forgetUnlessEdited(taskIds.map(ownedLocator)))
  sharedDeletedNotice.listen(({ grantId }) => forgetUnlessEdited([sharedLocator(grantId)]))
  watch(
    () => edit.value?.isRecordGone.value,
    (isRecordGone) => {
      if (!isRecordGone || !detail.value) return
      tasks.forgetTasks([detail.value.taskId])
      forgetUnlessEdited([locatorOf(detail.value)])
    },
  )

  return {
    detail,
    title,
    loading,
    selection,
    isDeleted,
    /** Why it doesn't show. One that didn't load may come with the next attempt. */
    absence: computed((): 'withdrawn' | 'not-loaded' | null => {
      if (!loader.error.value) return null
      const { failure } = loader
      if (selection.value.selectedSharedGrantId !== null)
        return outcomeOf(failure.value) === 'refused' ? 'withdrawn' : 'not-loaded'
      // The call itself has told that there is no such record.
      return isGone(failure.value) ? null : 'not-loaded'
    }),
    isOpen,
    load,
    open,
    retry,
    openSelected,
    close,
    forget,
  }
}

export type OpenRecord = ReturnType<typeof useOpenRecord>
