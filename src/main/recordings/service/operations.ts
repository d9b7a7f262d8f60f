/** The operations of the recording channel. */
import { type BrowserWindow, shell } from 'electron'
import type { RecordingStorageBridge } from '@shared/desktop/recordings'
import { RECORDING_DELETE_PROGRESS } from '@shared/recordingStorage'
import { RecordingError } from '../errors'
import type { RecordingPlaybackGrants } from '../playback/grants'
import type { RecordingStorage } from '../storage'
import { exportRecording } from './exportRecording'
import type { RecordingOwners } from './owners'

/**
 * The service builds this from the event's sender, so a page cannot name another window as the
 * owner.
 */
export interface Caller {
  owner: number
  window: BrowserWindow
}

/** Each answers what the bridge promises, and trusts none of its arguments. */
export type Operations = {
  /**
   * Names that begin with "on" are left out, and the compiler demands an operation for each other
   * name of the bridge. The arguments are unknown because they come from the page unchecked.
   */
  [Name in Exclude<keyof RecordingStorageBridge, `on${string}`>]: (
    caller: Caller,
    ...args: unknown[]
  ) => ReturnType<RecordingStorageBridge[Name]>
}

export const createOperations = (
  storage: RecordingStorage,
  grants: RecordingPlaybackGrants,
  owners: RecordingOwners,
): Operations => ({
  // The method of the owners is synchronous and may throw; async turns that into a rejection like
  // that of the other operations.
  authorizeSession: async ({ owner }, scope) => owners.authorizeSession(owner, scope),
  revokeSession: ({ owner }) => owners.revokeSession(owner),
  begin: ({ owner }, scope, taskId, metadata, token) => owners.begin(owner, scope, taskId, metadata, token),
  append: ({ owner }, handle, pcm, isIncomplete) => owners.append(owner, handle, pcm, isIncomplete),
  finish: ({ owner }, handle) => owners.finish(owner, handle),
  takeStartNotice: ({ owner }, handle) => storage.sessions.takeStartNotice(handle, owner),
  taskEnded: (_caller, scope, taskId, isIncomplete) => storage.markTaskEnded(scope, taskId, isIncomplete),

  list: (_caller, scope) => storage.list(scope),
  // Only a real true asks for the retry; any other value from the page counts as false.
  listWithStatus: (_caller, scope, retryInvalid) => storage.listWithStatus(scope, retryInvalid === true),
  info: (_caller, scope) => storage.info(scope),
  setAutoSave: (_caller, scope, enabled) => storage.setAutoSave(scope, enabled),
  updateTitle: (_caller, scope, id, title, final) => storage.updateTitle(scope, id, title, final),

  playUrl: ({ owner }, scope, id) => grants.authorize(scope, id, owner),
  revokePlayback: ({ owner }) => grants.revoke(owner),
  peaks: (_caller, scope, id) => storage.peaks(scope, id),

  export: ({ owner, window }, scope, id) =>
    exportRecording(storage, { window, state: owners.stateOf(owner), scope, id }),
  reveal: async (_caller, scope, id) => shell.showItemInFolder(await storage.reveal(scope, id)),
  async openFolder(_caller, scope) {
    // openPath does not reject when it fails but resolves to an error text, so a text that is not
    // empty is the failure.
    if (await shell.openPath(await storage.folder(scope))) throw new RecordingError('Cannot open recordings')
  },

  // A deletion waits for the recording's readers, so the window's own playback ends first.
  async delete({ owner }, scope, ids) {
    // The ids are unchecked here. A value that is no array becomes an empty list rather than a
    // missing one, because clear leaves the list out to end all playback of the window. The
    // storage still gets the value as it came.
    await grants.revoke(owner, Array.isArray(ids) ? ids : [])
    return storage.deleteRecordings(scope, ids)
  },
  async deleteReviewed({ owner }, scope, id, pcmBytes) {
    await grants.revoke(owner, [id])
    return storage.deleteReviewed(scope, id, pcmBytes)
  },
  async clear({ owner, window: { webContents: page } }, scope) {
    await grants.revoke(owner)
    // The page may be gone before the last result arrives, and sending to a destroyed page throws.
    return storage.clear(scope, (result) => {
      if (!page.isDestroyed()) page.send(RECORDING_DELETE_PROGRESS, scope, result)
    })
  },
})
