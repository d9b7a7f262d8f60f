/** What monitoring hears of a reconnection. */
import { describeWebsocketCloseEvent, describeWebsocketDiagnosticError } from '../../line'
import type { TaskConnection } from '../connection/taskConnection'
import type { RequestStep } from '../connection/request'
import type { TaskState } from '../status'
import type { LostLine, Recovery } from './recovery'

/** Where an attempt to bring the task back can fail. */
export type AttemptFailure = 'request' | RequestStep | 'noAnswer' | 'closed' | 'refused' | 'state' | 'sound'

/**
 * `resuming` is used for automatic tries and for the repeated resume alike.
 */
interface FailureWords {
  resuming: string
  /** Of a move to another server. */
  moving: string
}

/**
 * An automatic try doesn't tell connecting from sending: both give 'resume_request', while a move
 * has a word for each. A caller may append a detail to the word of a move, as with
 * 'drain_resume_socket_closed:1006:unknown'. The Record type demands an entry for every new kind
 * of failure.
 */
export const FAILURE_WORDS: Readonly<Record<AttemptFailure, FailureWords>> = {
  request: { resuming: 'resume_request', moving: 'drain_resume_flow_failed' },
  connect: { resuming: 'resume_request', moving: 'drain_connect_failed' },
  send: { resuming: 'resume_request', moving: 'drain_resume_send_failed' },
  speech: { resuming: 'resume_request', moving: 'drain_resume_flow_failed' },
  noAnswer: { resuming: 'resume_attempt_timeout', moving: 'drain_resume_response_timeout' },
  closed: { resuming: 'resume_response_socket_closed', moving: 'drain_resume_socket_closed' },
  refused: { resuming: 'resume_server_error', moving: 'drain_resume_server_error' },
  state: { resuming: 'resume_response_invalid_state', moving: 'resume_failed_invalid_state' },
  sound: { resuming: 'resume_recording_failed', moving: 'resume_recording_failed' },
}

export function createReconnectReports(
  { currentTaskId }: TaskState,
  { report, reportTaskPauseReason }: TaskConnection,
) {
  // Shared by success and failure, so that both can be matched to the close that began the
  // recovery. The status is fixed because the task already runs again when a success is reported;
  // reading it would give another value.
  const describeTry = (line: LostLine) => ({
    ...describeWebsocketCloseEvent(line.close, 'trigger_close'),
    task_id: currentTaskId.value,
    task_status: 'paused',
    retry_count: line.tries,
    retry_total: line.allowed,
  })

  // Both methods take the line of the try that has ended, since the recovery has already moved on
  // when they are called.
  return {
    /** `next` is what follows: another try, or nothing. */
    tryFailed(line: LostLine, error: unknown, stage: string, next: Recovery): void {
      const cause = describeWebsocketDiagnosticError(error)
      // If try 2 of 5 fails and the next waits 4000 ms, this reports retry_count 2,
      // has_more_retries true and a delay of 4000. After the last try `next` is null: the delay is
      // null and final_failure true.
      report('websocket_auto_reconnect_fail', {
        ...describeTry(line),
        failure_stage: stage,
        has_more_retries: next !== null,
        next_retry_delay_ms: next?.phase === 'waiting' ? next.delayMs : null,
        final_failure: next === null,
        ...cause,
      })
      // Only the last failure leaves the task paused for good, so only that one is reported as the
      // reason of a pause as well.
      if (!next) reportTaskPauseReason('auto_reconnect_exhausted', { ...describeTry(line), ...cause })
    },
    // `status` is what the service answered and may be null; `result` is the same for every
    // success.
    trySucceeded(line: LostLine, status: string | null): void {
      report('websocket_auto_reconnect_success', {
        ...describeTry(line),
        resume_response_status: status,
        result: 'resume_response_running',
      })
    },
  }
}
