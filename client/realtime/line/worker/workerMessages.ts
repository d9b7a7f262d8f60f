import type { AudioDiagnosticReport, AudioDiagnosticsSession } from '../../observation/audioDiagnostics'
import type { AudioObservationContext } from '../../observation/audioObservation'
import type { CaptionLatencySnapshot } from '../diagnostics/captionLatency'
import type { PingRecord } from '@/core/socket'
import type { UplinkEvidence } from '../queue/evidence'
import type { SpeechGate } from '../queue/gate'
import type { UplinkHealthState } from '../queue/health'
import type { UplinkDrop } from '../queue/queue'

/** Marks the messages between the page and the worker that owns the task's socket. */
export const CHANNEL = 'core-trans-websocket'

export interface AudioObservationSession extends AudioObservationContext {
  /** Also watch the uplink queue for stalls. */
  uplinkEvidence: boolean
}

export type ControlAction = 'start' | 'resume' | 'pause' | 'stop'

export type ServerActionCategory =
  | 'start_response'
  | 'resume_response'
  | 'pause_response'
  | 'stop_response'
  | 'asr'
  | 'translation'
  | 'pong'
  | 'error'
  | 'other'

/** How the worker sees its transport. Times are wall-clock ms. */
export interface WorkerUplinkProbeState {
  actual: number
  actualAt: number
  readyState: number
  /** The uplink may send. */
  ready: boolean
  /** Captured frames are let through to the queue. */
  capture: boolean
  port: number | null
  control: ControlAction | null
  controlAt: number | null
  serverAt: number | null
  serverAction: ServerActionCategory | null
  binaryAccepted: number
  binaryRejected: number
  captureSequence: number | null
  captureAudioTimeMs: number | null
  captureCallbackAt: number | null
}

export type ProgressPhase =
  | 'waiting'
  | 'inactive'
  | 'capture_gap'
  | 'output_gap'
  | 'uplink_gap'
  | 'uplink_observed'

export interface WorkerProgressSnapshot {
  attempt_id: string
  runtime_id: string
  owner: 'worker'
  phase: ProgressPhase
  capture: number
  output: number
  uplink: number
  age_ms: number
}

/** What the page asks of the worker. */
export type PageMessage =
  | { type: 'connect'; requestId: number; nextConnectionId: number; url: string }
  | { type: 'send-text'; payload: string }
  /** What only the page knows, for the worker's reports. */
  | { type: 'page-state'; isCaptureExpected: boolean; captionLatency: CaptionLatencySnapshot }
  | { type: 'send-binary'; payload: ArrayBuffer }
  | { type: 'read-buffered-amount'; connectionId: number }
  | { type: 'uplink-probe'; requested: number }
  | { type: 'disconnect'; code: number; reason: string }
  | { type: 'recording-start' | 'recording-ack' | 'recording-stop'; id: number }
  | { type: 'attach-audio-port'; portId: number; port: MessagePort }
  | { type: 'detach-audio-port'; portId: number }
  | { type: 'audio-gate'; gate: SpeechGate }
  | { type: 'audio-diagnostics-begin'; options: AudioDiagnosticsSession }
  | { type: 'audio-diagnostics-end' }
  | { type: 'audio-observation-begin'; session: AudioObservationSession }
  | { type: 'audio-observation-end'; reason?: string }

/** What the worker tells the page. */
export type WorkerEvent =
  | { type: 'open'; requestId: number; connectionId: number; url: string }
  | { type: 'message'; connectionId: number; data: string }
  /** `at` is the worker's time of the record. */
  | { type: 'pings'; connectionId: number; at: number; record: Readonly<PingRecord> }
  /** The service has said nothing for so long that the connection is being given up. */
  | { type: 'silence'; connectionId: number }
  | { type: 'error'; requestId: number; connectionId: number }
  | {
      type: 'close'
      requestId: number
      connectionId: number
      code: number
      reason: string
      wasClean: boolean
    }
  | { type: 'buffered-amount'; connectionId: number; value: number }
  | { type: 'send-failed'; requestId?: number }
  | { type: 'uplink-probe'; connectionId: number; state: WorkerUplinkProbeState & { requested: number } }
  | { type: 'recording-frame'; id: number; pcm: ArrayBuffer }
  | { type: 'recording-overflow' | 'recording-ended'; id: number }
  | { type: 'audio-port-attached'; portId: number }
  | { type: 'audio-diagnostic'; payload: AudioDiagnosticReport }
  | { type: 'soniox-audio-observation'; properties: Record<string, unknown> }
  | { type: 'realtime-progress'; snapshot: WorkerProgressSnapshot }
  | { type: 'uplink-health'; connectionId: number; state: UplinkHealthState }
  | { type: 'uplink-evidence'; connectionId: number; task: number | string | null; evidence: UplinkEvidence }
  | { type: 'audio-uplink-drop'; data: UplinkDrop }
  | { type: 'audio-discarded'; audioMs: number }

/** Every message between the two threads carries the tag; anything else on the line is not ours. */
export type WorkerMessage = (PageMessage | WorkerEvent) & { channel: typeof CHANNEL }

/** The message without its tag, or null when it isn't one of ours. */
export function untag<Message extends PageMessage | WorkerEvent>(data: unknown): Message | null {
  if (typeof data !== 'object' || data === null) return null
  const { channel, type } = data as Partial<WorkerMessage>
  return channel === CHANNEL && typeof type === 'string' ? (data as Message) : null
}
