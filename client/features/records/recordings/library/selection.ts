/** The checked recordings, and deleting those that the user has reviewed. */
import { ref, watch } from 'vue'
import type { RecordingDeleteResult } from '@shared/desktop/recordings'
import { createLatest } from '@shared/util/latest'
import { logDesktopRecordingError } from '@/core/log'
import { leftRecordingsBehind } from '../bridge/deletion'
import type { RecordingList } from './list'
import type { OpenLibrary, RecordingOwner } from './owner'

/** The size as it was listed: a recording that has grown since is not the one that the user saw. */
export interface ReviewedRecording {
  id: string
  bytes: number
}

/**
 * Dependencies are passed in, and only the search, the error flag and the refresh of the list are
 * reachable from here.
 */
interface SelectionOptions {
  owner: RecordingOwner
  list: Pick<RecordingList, 'search' | 'error' | 'refresh'>
  stopPlaying(ids: string[]): Promise<void>
}

const NOTHING: RecordingDeleteResult = { deletedCount: 0, failedCount: 0, skippedCount: 0, freedBytes: 0 }
/**
 * Taken from the keys of NOTHING, so a count added there is also summed in deleteEach.
 */
const COUNTS = Object.keys(NOTHING) as (keyof RecordingDeleteResult)[]

/**
 * Sends the items one after another and adds up the answers. A call that yields no result, such as
 * a rejected one, counts as one failure and the loop goes on.
 */
async function deleteEach({ bridge, scope, isCurrent }: OpenLibrary, items: readonly ReviewedRecording[]) {
  const totals = { ...NOTHING }
  const leftIds: string[] = []
  for (const { id, bytes } of items) {
    // Asked before each item, so after a change of owner no further deletion is sent. The totals
    // then cover only the items before it.
    if (!isCurrent()) break
    const answer = await bridge
      .deleteReviewed?.(scope, id, bytes)
      .catch((error: unknown) => logDesktopRecordingError('deleteReviewed', error))
    const result = answer ?? { ...NOTHING, failedCount: 1 }
    for (const count of COUNTS) totals[count] += result[count]
    if (leftRecordingsBehind(result)) leftIds.push(id)
  }
  return { totals, leftIds }
}

export function createSelection({ owner, list, stopPlaying }: SelectionOptions) {
  const selected = ref<string[]>([])
  const selecting = ref(false)
  const busy = ref(false)
  const selections = createLatest()

  function resetSelection(): void {
    // A removal that is still running would otherwise put its leftover ids back into the emptied
    // selection.
    selections.cancel()
    selected.value = []
    selecting.value = false
  }

  // The sync flush empties the selection before the code that changed the search goes on, so ids
  // checked under the old search are not acted on.
  watch(list.search, () => (selected.value = []), { flush: 'sync' })
  owner.onOwnerChange(resetSelection)
  owner.onScopeChange(() => (busy.value = false))

  async function remove(items: readonly ReviewedRecording[]): Promise<RecordingDeleteResult | undefined> {
    const library = owner.openLibrary()
    // Undefined means that nothing was attempted, in contrast to totals that are all zero.
    if (!library?.bridge.deleteReviewed || busy.value || items.length === 0) return undefined
    busy.value = true
    const isSameSelection = selections.hold()
    try {
      await stopPlaying(items.map(({ id }) => id))
      const { totals, leftIds } = await deleteEach(library, items)
      if (isSameSelection()) {
        // What was left behind stays checked for another try: with three items and one left,
        // selected holds that one id and selecting stays true.
        selected.value = leftIds
        selecting.value = leftIds.length > 0
      }
      if (library.isCurrent()) await list.refresh(false)
      return library.isCurrent() ? totals : undefined
    } catch (cause) {
      if (library.isCurrent()) list.error.value = true
      throw new Error('Recording delete failed', { cause })
    } finally {
      // After a scope change busy has already been reset, and it may by now belong to a removal in
      // the new library.
      if (library.isCurrent()) busy.value = false
    }
  }

  return { selected, selecting, busy, resetSelection, remove }
}
