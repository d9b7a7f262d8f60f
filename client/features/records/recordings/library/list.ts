/** The listed recordings of the current user, and what the search and the workspace leave of them. */
import { computed, ref, shallowRef } from 'vue'
import type { RecordingListRow } from '@shared/desktop/recordings'
import { createLatest } from '@shared/util/latest'
import { logDesktopRecordingError } from '@/core/log'
import { formatDateTime } from '@/core/platform'
import { listRecordings } from '../bridge/bridge'
import { formatRecordedOn } from './formats'
import type { MetadataCache } from './metadataCache'
import type { OpenLibrary, RecordingOwner } from './owner'

interface ListOptions {
  owner: RecordingOwner
  cache: MetadataCache
  syncTitles(library: OpenLibrary): void
}

export function createRecordingList({ owner, cache, syncTitles }: ListOptions) {
  // Shallow: only a new array redraws the list, a change inside a row does not.
  const rows = shallowRef<RecordingListRow[]>([])
  const search = ref('')
  const hasLoaded = ref(false)
  const invalidIndexCount = ref(0)
  const loading = ref(false)
  const error = ref(false)
  /** Recordings whose record the service has refused to open. */
  const inaccessible = ref<Record<string, boolean>>({})
  const requests = createLatest()
  /** Outlives a request that a plainer one overtakes. */
  let wantsMetadata = false

  owner.onOwnerChange(() => (wantsMetadata = false))
  // Rows belong to the user, so a switch of workspace keeps them and only filters anew. The
  // cancelled request no longer resets `loading` itself, which is why that is done here.
  owner.onScopeChange(() => {
    requests.cancel()
    rows.value = []
    search.value = ''
    inaccessible.value = {}
    invalidIndexCount.value = 0
    hasLoaded.value = loading.value = error.value = false
  })

  // Each row is searched by its shown title and by its date in two forms, the system's own and one
  // like 2025-03-09. The words must occur as one piece.
  function matchesSearch(row: RecordingListRow): boolean {
    const words = search.value.trim().toLowerCase()
    if (!words) return true
    const dates = `${formatRecordedOn(row.startedAt)} ${formatDateTime(row.startedAt, 'YYYY-MM-DD')}`
    return `${cache.displayTitle(row)} ${dates}`.toLowerCase().includes(words)
  }

  const filtered = computed(() => rows.value.filter(owner.isOfWorkspace).filter(matchesSearch))
  const orphaned = computed(() =>
    owner.isPersonal() ? rows.value.filter(owner.isOrphaned).filter(matchesSearch) : [],
  )
  // Ignores the search, so typing does not change it. Orphaned rows are left out even in an
  // organisation, where they are not listed either.
  const hiddenCount = computed(
    () => rows.value.filter((row) => !owner.isOfWorkspace(row) && !owner.isOrphaned(row)).length,
  )

  // The order matters: stored records are loaded before `keepOnly` prunes them, and titles are
  // asked for last. Clearing the flag first means that a later plain refresh asks for nothing.
  function followWithMetadata(library: OpenLibrary): void {
    const isWanted = wantsMetadata
    wantsMetadata = false
    if (isWanted) cache.load()
    cache.keepOnly(rows.value)
    if (isWanted) syncTitles(library)
  }

  async function refresh(metadata = true, retryInvalid = false): Promise<void> {
    const library = owner.openLibrary()
    if (!library) return
    const isCurrent = requests.begin()
    // If `refresh(true)` is overtaken by `refresh(false)`, the first answer is dropped and the
    // second still fetches the titles. A plain assignment would lose that wish.
    wantsMetadata ||= metadata
    loading.value = true
    try {
      const listed = await listRecordings(library.bridge, library.scope, retryInvalid)
      if (!isCurrent()) return
      const count = listed.invalidIndexCount
      // Logged when the count changes or on an explicit retry: two refreshes that both find 2
      // unreadable indexes log once.
      if (count > 0 && (retryInvalid || count !== invalidIndexCount.value)) {
        logDesktopRecordingError('listWithStatus', { invalidIndexCount: count })
      }
      invalidIndexCount.value = count
      rows.value = listed.rows
      hasLoaded.value = true
      error.value = false
      followWithMetadata(library)
    } catch (failure) {
      // A failure leaves the earlier rows in place and only raises `error`; that of an overtaken
      // request is ignored.
      if (!isCurrent()) return
      logDesktopRecordingError(
        `refresh (${library.bridge.listWithStatus ? 'listWithStatus' : 'list'})`,
        failure,
      )
      error.value = true
    } finally {
      // An overtaken request leaves the flag to the newer one, which is still loading.
      if (isCurrent()) loading.value = false
    }
  }

  return {
    rows,
    search,
    hasLoaded,
    invalidIndexCount,
    loading,
    error,
    inaccessible,
    filtered,
    orphaned,
    hiddenCount,
    refresh,
  }
}

export type RecordingList = ReturnType<typeof createRecordingList>
