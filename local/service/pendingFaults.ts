import type { Fields } from './http'

/** A fault that was asked for a number of times. */
export interface Counted {
  times: number
}

/** Makes the next answers of a path late, wrong, different or absent. */
export interface HttpFault extends Counted {
  /** Below `/api`, as called: `/trans_task/1001`. */
  path: string
  method?: string
  delayMs?: number
  /** Fails with this status, `code`, `msg` and `data`. */
  status?: number
  code?: number
  msg?: string
  /** Without `status` and `code`: answered in place of the true data. */
  data?: unknown
  /** Fields that replace those of the true data. */
  merge?: Fields
  headers?: Record<string, string>
  /** Cuts the connection without an answer. */
  drop?: boolean
}

/** Makes the next socket answer to an action late, different or absent. */
export interface AnswerFault extends Counted {
  /** The action: `start`, `pause`, `resume`, `stop`, `speech_share_main_target`, `enableVoiceClone`, `share_speaker_sync`; or a point of `records/summarySocket.ts`. */
  to: string
  delayMs?: number
  /** Says and does nothing more: no answer, and no close after it. */
  omit?: boolean
  /** Answers, and leaves the socket open where it would be closed. */
  keepOpen?: boolean
  /** Closes the socket in place of an answer; 1006 cuts the line. */
  close?: number
  /** Refuses with an `error` message. */
  error?: { msg?: string; reasonCode?: string }
  /** Fields that replace those of the true answer. */
  data?: Fields
}

/** What happens to the next results of interpretation. */
export interface ResultFault extends Counted {
  how: 'late' | 'twice' | 'never' | 'swapped'
  /** For late ones. */
  delayMs?: number
  /** Only results of this action: `asr`, `translation`, `tts_audio`. */
  action?: string
  /** Only those that end a sentence. */
  final?: boolean
}

/** Takes one use of the first fault that fits. */
export function takeFault<Fault extends Counted>(
  faults: Fault[],
  fits: (fault: Fault) => boolean,
): Fault | undefined {
  const fault = faults.find(fits)
  if (fault && --fault.times <= 0) faults.splice(faults.indexOf(fault), 1)
  return fault
}
