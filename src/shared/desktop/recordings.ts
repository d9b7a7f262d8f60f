/** Local recordings: what crosses the desktop bridge. */
import type { Unsubscribe } from './unsubscribe'

export interface RecordingScope {
  userId: number
  region: string
}

/** The index record that the shell keeps of one recording. */
export interface RecordingIndexEntry {
  schemaVersion: 1
  id: string
  taskId: number
  workspaceId: string | number | null
  title: string
  titleFinal: boolean
  titleCheckedAt: number
  startedAt: number
  durationMs: number
  audioFile: string
  mimeType: 'audio/wav' | 'audio/mp4'
  sampleRate: number
  channels: number
  /** Bytes of PCM sound. */
  bytes: number
  state: 'recording' | 'finalizing' | 'ready' | 'interrupted'
  empty: boolean
  transcode: 'none' | 'failed' | 'pending' | 'done'
  transcodeAttempts: number
  endedAt?: number
  taskEndedAt?: number
  deleting?: true
  interrupted?: true
  missing?: boolean
  /** A part of what was said in the task isn't in it. */
  incomplete?: true
  lastErrorCode?: string
  pendingPeak?: number
  startNoticeShown?: true
}

export interface RecordingListRow extends RecordingIndexEntry {
  /** Bytes of all the recording's files; absent when they could not be measured. */
  totalBytes?: number
  /** Bytes of the audio file alone. */
  fileBytes?: number
  unreadable?: true
  /** It should be gone: another program has its files, or they are protected; or something else is wrong. */
  deleteFailure?: 'held' | 'failed'
}

export interface RecordingListStatus {
  rows: RecordingListRow[]
  invalidIndexCount: number
}

export interface RecordingLibraryInfo {
  invalidIndexCount: number
  usedBytes: number
  completedBytes: number
  fileCount: number
  activeCount: number
  autoSaveEnabled: boolean
  lastError: boolean
  /** There is too little room on the disk to record. */
  isDiskFull?: true
  /** The preferences were damaged, and the defaults hold now. Told once. */
  preferencesReset?: true
}

export interface RecordingDeleteResult {
  deletedCount: number
  freedBytes: number
  failedCount: number
  skippedCount: number
}

export interface RecordingBeginMetadata {
  title?: string
  workspaceId?: string | number | null
  resuming?: boolean
}

export type RecordingStopReason = 'RECORDING_LOW_SPACE' | 'RECORDING_WRITE_FAILED'

/** A handle is the id of one open recording session; a token allows the window to open sessions. */
export interface RecordingStorageBridge {
  revokeSession(): Promise<void>
  authorizeSession(scope: RecordingScope): Promise<string>
  takeStartNotice(handle: string): Promise<boolean>
  listWithStatus(scope: RecordingScope, retryInvalid?: boolean): Promise<RecordingListStatus>
  list(scope: RecordingScope): Promise<RecordingListRow[]>
  deleteReviewed(scope: RecordingScope, id: string, pcmBytes: number): Promise<RecordingDeleteResult>
  delete(scope: RecordingScope, ids: string[]): Promise<RecordingDeleteResult>
  export(scope: RecordingScope, id: string): Promise<boolean>
  reveal(scope: RecordingScope, id: string): Promise<void>
  playUrl(scope: RecordingScope, id: string): Promise<string>
  revokePlayback(): Promise<void>
  peaks(scope: RecordingScope, id: string): Promise<number[]>
  updateTitle(scope: RecordingScope, id: string, title: string, final: boolean): Promise<void>
  taskEnded(scope: RecordingScope, taskId: number, isIncomplete?: boolean): Promise<void>
  info(scope: RecordingScope): Promise<RecordingLibraryInfo>
  setAutoSave(scope: RecordingScope, enabled: boolean): Promise<boolean>
  openFolder(scope: RecordingScope): Promise<void>
  clear(scope: RecordingScope): Promise<RecordingDeleteResult>
  begin(
    scope: RecordingScope,
    taskId: number,
    metadata: RecordingBeginMetadata,
    sessionToken: string,
  ): Promise<string | null>
  /** `isIncomplete`: a part of the task is lost. */
  append(handle: string, pcm: ArrayBuffer | Uint8Array, isIncomplete?: boolean): Promise<void>
  finish(handle: string): Promise<void>
  onDeleteProgress(scope: RecordingScope, callback: (result: RecordingDeleteResult) => void): Unsubscribe
  onStopped(callback: (handle: string, reason: RecordingStopReason) => void): Unsubscribe
  onFlushRequested(callback: () => unknown): Unsubscribe
}
