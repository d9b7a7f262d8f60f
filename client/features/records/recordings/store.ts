/**
 * The sound of tasks, kept on this device. `bridge/` reaches the shell's storage, `capture/` records the
 * live task, `library/` lists, names, deletes and exports, `playback/` plays; `panel/` and `player/` show it.
 */
import { useEventListener } from '@vueuse/core'
import { defineStore } from 'pinia'
import { computed, onScopeDispose } from 'vue'
import { ACTIVE_TASK_STATUSES, type RecordingTaskState } from '@/realtime/task'
import { recordingStorageBridge } from './bridge/bridge'
import { warnOnly } from './bridge/log'
import { createTaskRecording } from './capture/taskRecording'
import { createExporting } from './library/exporting'
import { createLinkedRecordingCleanup } from './library/linkedCleanup'
import { createRecordingList } from './library/list'
import { createMetadataCache } from './library/metadataCache'
import { useRecordingOwner } from './library/owner'
import { createSelection } from './library/selection'
import { createTitles } from './library/titles'
import { createPlaybackWithHandoff } from './playback/handoff'

/**
 * Builds the parts in the order they need each other and joins them with callbacks, since the
 * list, the cleanup and the titles call one another. What it returns is one flat store.
 */
export const useLocalRecordingsStore = defineStore('localRecordings', () => {
  const owner = useRecordingOwner()
  const recording = createTaskRecording(owner)
  const playback = createPlaybackWithHandoff(owner)
  const { player } = playback
  const { currentId } = player.exposed
  const cache = createMetadataCache(owner)
  const list = createRecordingList({
    owner,
    cache,
    // titles is declared further down, so it may be read only when this callback runs, not while
    // the list is being created.
    syncTitles: (library): void => void titles.sync(library).catch(warnOnly('the title sync')),
  })
  // Recordings linked to deleted tasks are removed in passes. Playback of an affected recording is
  // stopped before the deletion, and the list is read again after a pass.
  const cleanup = createLinkedRecordingCleanup({
    storage: () => localStorage,
    owner: owner.snapshotCleanupOwner,
    findBridge: recordingStorageBridge,
    beforeDelete: stopPlaying,
    afterPass: () => void list.refresh(false),
  })
  const { rows, inaccessible } = list
  const titles = createTitles({
    owner,
    cache,
    rows,
    inaccessible,
    onMissing: cleanup.enqueue,
    onEnded: () => void list.refresh(false),
  })

  // Leaves the player alone unless the open recording is among the ids. Callers can wait until the
  // stop has been answered.
  async function stopPlaying(ids: string[]): Promise<void> {
    if (currentId.value && ids.includes(currentId.value)) await player.exposed.stop()
  }

  // Playback hears whether the task is active before the recording follows the same state.
  function syncCapture(state: RecordingTaskState): void {
    playback.setCapturing(ACTIVE_TASK_STATUSES.has(state.status))
    recording.follow(state)
  }

  cleanup.schedule()
  // What is playing belongs to the previous owner, so it is closed and its access revoked. The new
  // owner may have deletions of its own waiting, hence another cleanup.
  owner.onOwnerChange(() => {
    void player.closeWithRevoke()
    cleanup.schedule()
  })
  // Back in view, the capture and the player are compared with what the shell did while the page
  // was hidden.
  useEventListener(document, 'visibilitychange', () => {
    if (document.visibilityState !== 'visible') return
    void recording.capture.reconcile()
    void player.catchUp()
  })
  // Comes before the navigation, while the shell still listens.
  useEventListener(window, 'beforeunload', recording.capture.hurry)
  // The event listeners end with the scope by themselves; the cleanup and the playback have to be
  // ended here.
  onScopeDispose(() => {
    cleanup.dispose()
    void player.closeWithRevoke()
  })

  // Later spreads win, so a name in playback.exposed would replace the same name from the player.
  // currentRow is undefined when nothing is open or the open recording is not in the list.
  return {
    available: owner.available,
    scope: owner.scope,
    snapshotCleanupOwner: owner.snapshotCleanupOwner,
    ...list,
    ...createSelection({ owner, list, stopPlaying }),
    ...createExporting(owner),
    metadataKey: cache.metadataKey,
    displayTitle: cache.displayTitle,
    displayMode: cache.displayMode,
    updateTaskTitle: titles.updateTaskTitle,
    enqueueDeletedTasks: cleanup.enqueue,
    capture: recording.capture,
    libraryRevision: recording.libraryRevision,
    complete: recording.complete,
    syncCapture,
    ...player.exposed,
    ...playback.exposed,
    currentRow: computed(() => rows.value.find((row) => row.id === currentId.value)),
  }
})
