/** The socket on which the service writes the summary of a record. */
import * as v from 'valibot'
import { object, optional } from './contract'

export const SUMMARY_SOCKET_PATH = '/api/ws/gpt'

export const summaryStart = object({ taskId: v.nullable(v.number()), lang: v.string() })
export type SummaryStart = v.InferInput<typeof summaryStart>

/** Each one carries all that has been written so far. */
export const summaryResult = object({ text: v.string() })

export const summaryStopAnswer = optional(object({ status: optional(v.string(), '') }), {})

export const SummaryRefusal = {
  TOO_SHORT: 'AI_SUMMARY_INPUT_TOO_SHORT',
  INAPPROPRIATE: 'AI_SUMMARY_CONTENT_INAPPROPRIATE',
} as const

export const summaryError = optional(
  object({
    msg: optional(v.string()),
    message: optional(v.string()),
    reasonCode: optional(v.string()),
    data: optional(
      object({
        code: optional(v.string()),
        params: optional(v.record(v.string(), v.union([v.string(), v.number()]))),
      }),
    ),
  }),
  {},
)

/** What the service says on this socket. */
export type SummaryMessage =
  | { action: 'start_response' | 'finish' | 'pong' }
  | { action: 'ai_result'; data: v.InferInput<typeof summaryResult> }
  | { action: 'stop_response'; data: v.InferInput<typeof summaryStopAnswer> }
  | ({ action: 'error' } & NonNullable<v.InferInput<typeof summaryError>>)
