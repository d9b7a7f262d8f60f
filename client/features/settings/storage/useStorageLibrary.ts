/** The recordings on this device as the storage page sees them: kept current, and changed one step at a time. */
import { useIntervalFn } from '@vueuse/core'
import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue'
import type { RecordingLibraryInfo, RecordingScope } from '@shared/desktop/recordings'
import { createLatest, type IsCurrent } from '@shared/util/latest'
import { getCurrentApiBaseUrl } from '@/core/region'
import {
  deletedAllReviewedRecordings,
  listRecordings,
  recordingDeleteResultParams,
  type recordingStorageBridge,
} from '@/features/records'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import { type ClearableList, clearableOf, deleteEach } from './clearable'

const REFRESH_INTERVAL_MS = 3000

type FindBridge = typeof recordingStorageBridge

/** Reactive. */
export interface Recordings {
  readonly scope: RecordingScope | null
  readonly libraryRevision: number
  /** The recording in the player. */
  readonly currentId: string | null
  stop(): unknown
}

/**
 * The bridge and the scope are taken together once per operation, so that all steps of one change
 * work on the same library, even if the account changes between them.
 */
interface Library {
  bridge: NonNullable<ReturnType<FindBridge>>
  scope: RecordingScope
}

const listClearable = async ({ bridge, scope }: Library): Promise<ClearableList> =>
  clearableOf((await listRecordings(bridge, scope)).rows)

/**
 * Holds what was last read of the library, with `latest` deciding which read may still write.
 * `info` and `clearable` are replaced as a pair, so the page doesn't show figures of one read
 * beside a list of another.
 */
function createOverview(openLibrary: () => Library | null) {
  const info = shallowRef<RecordingLibraryInfo | null>(null)
  const clearable = shallowRef<ClearableList | null>(null)
  const failed = ref(false)
  /** The periodic refresh is `quiet`: it would disable a button under the user's hand every few seconds. */
  const running = ref<'shown' | 'quiet' | null>(null)
  const latest = createLatest()

  // Cancels before clearing, so that a read still under way can't put the former library's figures
  // back.
  function forget(): void {
    latest.cancel()
    info.value = clearable.value = running.value = null
    failed.value = false
  }

  // One failing read fails both: the catch logs it and leaves `answers` undefined, which empties
  // both values and sets `failed`.
  async function load(manner: 'shown' | 'quiet'): Promise<void> {
    const library = openLibrary()
    if (!library) return forget()
    const isCurrent = latest.begin()
    running.value = manner
    const answers = await Promise.all([library.bridge.info(library.scope), listClearable(library)]).catch(
      (error: unknown) => console.warn('[SettingsStorage] The library was not read:', error),
    )
    // An outdated read leaves `running` alone too, because by now that belongs to a newer read or
    // has been cleared by `forget`.
    if (!isCurrent()) return
    ;[info.value, clearable.value] = answers ?? [null, null]
    failed.value = !answers
    running.value = null
  }

  return { info, clearable, failed, running, load, forget }
}

export function useStorageLibrary(recordings: Recordings, findBridge: FindBridge) {
  function openLibrary(): Library | null {
    const [bridge, scope] = [findBridge(), recordings.scope]
    return bridge && scope ? { bridge, scope } : null
  }

  const { info, clearable, failed, running, load, forget } = createOverview(openLibrary)
  const refresh = (): Promise<void> => load('shown')
  const working = ref(false)
  const message = ref('')
  const isConfirming = ref(false)
  /** What the confirmation shows, and all that it may delete. */
  const plan = shallowRef<ClearableList | null>(null)
  /** Ends with the page, and when the library becomes somebody else's. */
  const visit = createLatest()

  // Runs one change at a time, with `working` as the lock: a second one is dropped, not queued. A
  // failure is caught here and still leads to the reload, which sets `failed` anew, while
  // `message` stays until the next change or `leave`.
  async function change(work: (library: Library, isCurrent: IsCurrent) => Promise<unknown>, reloads = true) {
    const library = openLibrary()
    if (!library || working.value) return
    const isCurrent = visit.hold()
    working.value = true
    message.value = ''
    try {
      await work(library, isCurrent)
    } catch (error) {
      console.warn('[SettingsStorage] A change failed:', error)
      if (!isCurrent()) return
      failed.value = true
      message.value = t('settingsStorage.failed')
    }
    // After `leave` the lock is already open, and a change in the new library may have taken it
    // since, so an outdated change must not touch it.
    if (!isCurrent()) return
    working.value = false
    if (reloads) await refresh()
  }

  // Reads the list anew instead of using the one on show, and opens the confirmation just when
  // there is something to delete.
  async function review(library: Library, isCurrent: IsCurrent): Promise<void> {
    if (!library.bridge.deleteReviewed) return void (message.value = t('settingsStorage.upgradeClear'))
    const list = await listClearable(library)
    if (!isCurrent()) return
    // Both get the same list, but a later refresh replaces `clearable` alone, so the plan stays
    // what the user was shown.
    clearable.value = plan.value = list
    if (list.entries.length > 0) isConfirming.value = true
    else message.value = t('settingsStorage.cleanableCount', { count: 0 })
  }

  // Checks the confirmation and the plan again, since `confirmClear` can be called when neither is
  // there; it then deletes nothing.
  async function deletePlanned({ bridge, scope }: Library, isCurrent: IsCurrent): Promise<void> {
    const entries = plan.value?.entries ?? []
    if (!isConfirming.value || entries.length === 0 || !bridge.deleteReviewed) return
    // The player has to let go of a recording before it is deleted, so this is awaited ahead of
    // the first deletion.
    if (entries.some(({ id }) => id === recordings.currentId)) await recordings.stop()
    const totals = await deleteEach(
      entries,
      ({ id, bytes }) => bridge.deleteReviewed!(scope, id, bytes),
      isCurrent,
    )
    if (!totals) return
    // Closes after a partial result as well; the toast then tells how many were deleted, and the
    // reload that follows shows what is left.
    isConfirming.value = false
    if (deletedAllReviewedRecordings(totals, entries.length)) toast.success(t('delete.success'))
    else toast.error(t('recordings.deleteResult', recordingDeleteResultParams(totals)))
  }

  /** What is wrong with the library, whether or not somebody has just asked it for something. */
  const failure = computed(() => {
    const { autoSaveEnabled, lastError, isDiskFull } = info.value ?? {}
    // A full disk matters here when recordings are to be saved or an error was met. With auto save
    // off and no error, the next line decides.
    if (isDiskFull && (autoSaveEnabled || lastError)) return t('settingsStorage.diskFull')
    return failed.value || lastError ? t('settingsStorage.failed') : ''
  })

  // Also releases `working`, so that a change abandoned in the old library doesn't block the first
  // one in the new.
  function leave(): void {
    visit.cancel()
    forget()
    plan.value = null
    isConfirming.value = working.value = false
    message.value = ''
  }

  // A text instead of the scope object: a new object with the same region and user gives the same
  // key and so doesn't end the visit. Without a bridge or scope it is empty.
  function ownerKey(): string {
    const scope = openLibrary()?.scope
    return scope ? [getCurrentApiBaseUrl(), scope.region, scope.userId].join(':') : ''
  }

  // Runs synchronously, so nothing of the former owner is left on show or confirmable once the key
  // has changed. The immediate run does the first load.
  watch(
    ownerKey,
    () => {
      leave()
      void refresh()
    },
    { immediate: true, flush: 'sync' },
  )
  watch(info, (now) => {
    if (now?.preferencesReset) message.value = t('settingsStorage.preferencesReset')
  })
  // A change in progress may move the revision itself; reading then is skipped, as a change that
  // deletes or saves reloads at its end.
  watch(
    () => recordings.libraryRevision,
    () => working.value || refresh(),
  )
  // Skips its turn during a change, a read or an open confirmation, so the figures behind the
  // dialog stand still while the user decides.
  useIntervalFn(
    () => working.value || running.value || isConfirming.value || load('quiet'),
    REFRESH_INTERVAL_MS,
  )
  onScopeDispose(leave)

  return {
    info,
    clearable,
    failed,
    failure,
    loading: computed(() => running.value === 'shown'),
    working,
    message,
    isConfirming,
    plan,
    refresh,
    setAutoSave: (isOn: boolean) => change(({ bridge, scope }) => bridge.setAutoSave(scope, isOn)),
    // No reload afterwards, because `review` has just read the list itself.
    askToClear: () => change(review, false),
    confirmClear: () => change(deletePlanned),
  }
}
