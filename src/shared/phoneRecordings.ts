/** The phone shell's recording plugin, as far as the client calls it. It records and plays by itself. */
import type { RecordingBeginMetadata, RecordingDeleteResult, RecordingScope } from './desktop/recordings'

export const RECORDING_PLUGIN = 'RecordingStorage'

export type RecordingPlaybackPhase = 'closed' | 'preparing' | 'playing' | 'paused' | 'ended' | 'failed'
/** Who holds the audio: a task, or the recorder of a voice sample. */
export type BusyKind = 'translation' | 'clone'
export type PlaybackControl = 'pause' | 'seek' | 'rate'

export interface RecordingPlaybackState {
  /** Of the `play` call that this state answers. */
  token: string | null
  revision: number
  phase: RecordingPlaybackPhase
  id: string | null
  error?: string
  playing: boolean
  /** Seconds. */
  position: number
  duration: number
  rate: number
  /** The operation that set each kind last. */
  busyOperations?: Partial<Record<BusyKind, string>>
}

export interface PlayRequest {
  scope: RecordingScope
  id: string
  token: string
  /** Seconds. */
  position: number
  rate: number
  /** Of this recording's earlier play, when the player continues it. */
  previousToken: string | null
  paused: boolean
}

export interface CaptureMetadata extends RecordingBeginMetadata {
  operationId?: string
  captureSource?: 'app-audio' | 'microphone'
}

export type LibraryAction =
  | { action: 'list' | 'info' | 'clear' }
  | { action: 'listWithStatus'; retryInvalid?: boolean }
  | { action: 'setAutoSave'; enabled: boolean }
  | { action: 'begin'; taskId: number; metadata: CaptureMetadata }
  | { action: 'delete'; ids: string[] }
  | { action: 'deleteReviewed'; id: string; pcmBytes: number }
  | { action: 'peaks'; id: string }
  | { action: 'taskEnded'; taskId: number }
  | { action: 'updateTitle'; id: string; title: string; final: boolean }

export interface RecordingPluginEvents {
  deleteProgress: { scope: RecordingScope; result: RecordingDeleteResult }
  stopped: { handle: string; reason: string }
  playback: RecordingPlaybackState
}

export interface RecordingPlugin {
  execute(options: LibraryAction & { scope: RecordingScope }): Promise<{ value: unknown }>
  addListener<Name extends keyof RecordingPluginEvents>(
    event: Name,
    listener: (payload: RecordingPluginEvents[Name]) => void,
  ): Promise<{ remove(): void | Promise<void> }>
  takeStartNotice(options: { handle: string }): Promise<{ value: boolean }>
  finish(options: { handle: string }): Promise<void>
  getCaptureError(options: { handle: string }): Promise<{ value: string }>
  exportFile(options: { scope: RecordingScope; id: string }): Promise<{ value: boolean }>
  shareFile(options: { scope: RecordingScope; id: string }): Promise<void>
  play(options: PlayRequest & { operation?: string }): Promise<void>
  controlPlayback(options: { token: string; action: PlaybackControl; value?: number }): Promise<void>
  revokePlayback(options: { playbackOnly: boolean; operation?: string }): Promise<void>
  setPlaybackBusy(options: { kind: BusyKind; busy: boolean; operation?: string }): Promise<void>
  getPlaybackState(): Promise<RecordingPlaybackState>
}
