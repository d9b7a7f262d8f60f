/** The one interface to local recordings, whichever shell keeps them. */
import type {
  RecordingDeleteResult,
  RecordingListStatus,
  RecordingScope,
  RecordingStorageBridge as DesktopStorage,
} from '@shared/desktop/recordings'
import type { Unsubscribe } from '@shared/desktop/unsubscribe'
import type {
  BusyKind,
  CaptureMetadata,
  PlaybackControl,
  PlayRequest,
  RecordingPlaybackState,
} from '@shared/phoneRecordings'

export interface NativePlayback {
  /** The plugin stops or refuses playback while a kind is busy. */
  setBusy(kind: BusyKind, busy: boolean): Promise<void>
  stopOutput(): Promise<void>
  snapshot(): Promise<RecordingPlaybackState>
  onState(callback: (state: RecordingPlaybackState) => void): Unsubscribe
  play(request: PlayRequest): Promise<void>
  control(token: string, action: PlaybackControl, value?: number): Promise<void>
}

type DesktopOnly = 'authorizeSession' | 'revokeSession'
type Adapted = 'begin' | 'onStopped' | 'listWithStatus' | 'deleteReviewed'

export interface RecordingStorageBridge
  extends Omit<DesktopStorage, DesktopOnly | Adapted>, Partial<Pick<DesktopStorage, DesktopOnly>> {
  /** Null: the library has decided not to record this task. */
  begin(scope: RecordingScope, taskId: number, metadata: CaptureMetadata): Promise<string | null>
  onStopped(callback: (handle: string, reason: string) => void): Unsubscribe
  listWithStatus?(scope: RecordingScope, retryInvalid?: boolean): Promise<RecordingListStatus>
  /** Deletes the recording only while it still has the size that the user saw. */
  deleteReviewed?(scope: RecordingScope, id: string, pcmBytes: number): Promise<RecordingDeleteResult>
  shareFile?(scope: RecordingScope, id: string): Promise<void>
  /** The shell records the sound itself, and none passes through the page. */
  nativeCapture?: boolean
  supportsFolders?: boolean
  nativePlayback?: NativePlayback
  /** Newer phone shells name each capture before it begins, so that a waiting one can be withdrawn. */
  newCaptureOperation?(): string
  captureError?(handle: string): Promise<string>
}

export type FindBridge = () => RecordingStorageBridge | null
