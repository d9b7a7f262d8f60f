import type {
  RecordingDeleteResult,
  RecordingScope,
  RecordingStorageBridge,
} from '@shared/desktop/recordings'
import {
  RECORDING_DELETE_PROGRESS,
  RECORDING_FLUSH_COMPLETE,
  RECORDING_FLUSH_REQUEST,
  RECORDING_STOPPED,
  RECORDING_STORAGE_CHANNEL,
} from '@shared/recordingStorage'
import { ask, hear, subscribe, tell } from './wires'

type Operation = Exclude<keyof RecordingStorageBridge, `on${string}`>

const operate = ask<(name: Operation, ...args: unknown[]) => Promise<unknown>>(RECORDING_STORAGE_CHANNEL)

/** All operations share one channel and name themselves in the first argument. */
const operation = <Name extends Operation>(name: Name): RecordingStorageBridge[Name] =>
  ((...args: unknown[]) => operate(name, ...args)) as RecordingStorageBridge[Name]

const confirmFlush = tell<(flushId: string) => void>(RECORDING_FLUSH_COMPLETE)

export const recordingStorage: RecordingStorageBridge = {
  revokeSession: operation('revokeSession'),
  authorizeSession: operation('authorizeSession'),
  takeStartNotice: operation('takeStartNotice'),
  listWithStatus: operation('listWithStatus'),
  list: operation('list'),
  deleteReviewed: operation('deleteReviewed'),
  delete: operation('delete'),
  export: operation('export'),
  reveal: operation('reveal'),
  playUrl: operation('playUrl'),
  revokePlayback: operation('revokePlayback'),
  peaks: operation('peaks'),
  updateTitle: operation('updateTitle'),
  taskEnded: operation('taskEnded'),
  info: operation('info'),
  setAutoSave: operation('setAutoSave'),
  openFolder: operation('openFolder'),
  clear: operation('clear'),
  begin: operation('begin'),
  append: operation('append'),
  finish: operation('finish'),

  onDeleteProgress: ({ userId, region }, callback) =>
    hear(RECORDING_DELETE_PROGRESS, (scope: RecordingScope, result: RecordingDeleteResult) => {
      if (scope.userId === userId && scope.region === region) callback(result)
    }),
  onStopped: subscribe<RecordingStorageBridge['onStopped']>(RECORDING_STOPPED),
  onFlushRequested: (callback) =>
    hear(RECORDING_FLUSH_REQUEST, async (flushId: string) => {
      try {
        await callback()
      } catch (error) {
        console.error('[recordingStorage] The flush before closing failed:', error)
      } finally {
        // The window stays open until it hears this, so it is told even after a failure.
        confirmFlush(flushId)
      }
    }),
}
