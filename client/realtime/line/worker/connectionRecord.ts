/*
 * Keeps the latest facts of one connection in plain fields that can be read at any time. Each note
 * method overwrites what the one before it left and stamps it with Date.now(); only the counts of
 * results add up. The observed task and the two binary counts are changed by no method here, but
 * stand open to the holder of the record.
 */
import type { ControlAction, ServerActionCategory, WorkerUplinkProbeState } from './workerMessages'

const CONTROL_ACTIONS: readonly ControlAction[] = ['start', 'resume', 'pause', 'stop']
const NAMED_SERVER_ACTIONS: readonly ServerActionCategory[] = [
  'start_response',
  'resume_response',
  'pause_response',
  'stop_response',
  'asr',
  'translation',
  'pong',
  'error',
]

export function controlActionOf(action: string): ControlAction | null {
  return CONTROL_ACTIONS.find((name) => name === action) ?? null
}

/**
 * The fields left out describe the transport at the moment of asking, so a full probe state needs
 * them from elsewhere.
 */
type RecordedState = Omit<
  WorkerUplinkProbeState,
  'actual' | 'actualAt' | 'readyState' | 'ready' | 'capture' | 'port'
>

/** What happened on one connection, for the probes and reports of the page. Times are wall-clock ms. */
export class ConnectionRecord {
  observedTask: number | string | null = null
  readonly state: RecordedState = {
    control: null,
    controlAt: null,
    serverAt: null,
    serverAction: null,
    binaryAccepted: 0,
    binaryRejected: 0,
    captureSequence: null,
    captureAudioTimeMs: null,
    captureCallbackAt: null,
  }
  private readonly results = { asr: 0, translation: 0, lastAt: null as number | null }

  noteControl(action: ControlAction): void {
    this.state.control = action
    this.state.controlAt = Date.now()
  }

  noteServer(action: string): void {
    // An action outside the list becomes 'other', so the state keeps to its type whatever the
    // service sends.
    const category = NAMED_SERVER_ACTIONS.find((name) => name === action) ?? 'other'
    this.state.serverAction = category
    this.state.serverAt = Date.now()
    // A pong moves serverAt but not lastAt, which stands for results alone.
    if (category !== 'asr' && category !== 'translation') return
    this.results[category] += 1
    this.results.lastAt = this.state.serverAt
  }

  noteFrame(sequence: number, captureAudioTimeMs: number): void {
    this.state.captureSequence = sequence
    this.state.captureAudioTimeMs = captureAudioTimeMs
    this.state.captureCallbackAt = Date.now()
  }

  describeResults(): Record<string, number | null> {
    return {
      worker_connection_asr_count: this.results.asr,
      worker_connection_translation_count: this.results.translation,
      worker_last_result_received_at_ms: this.results.lastAt,
    }
  }
}
