/** Where an attempt to bring the task back can fail, and what monitoring calls that. */
import type { LinkStep } from '../lifecycle/serviceLink'

export type AttemptFailure = 'request' | LinkStep | 'noAnswer' | 'closed' | 'refused' | 'state' | 'sound'

interface FailureWords {
  resuming: string
  /** Of a move to another server. */
  moving: string
}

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
