import type { ApiEnvelope } from './types'

/** Refusals that every call answers alike: the workspace is gone, or closed to the user. */
export const ENTERPRISE_ACCOUNT_NOT_FOUND = 5010
export const NO_PERMISSION = 5013

type Envelope = Partial<ApiEnvelope> & { message?: string }

const textOrNone = (value: unknown): string | undefined => (typeof value === 'string' ? value : undefined)

/** Reads an answer's body as an envelope; what is none gives an empty one, which counts as a failure. */
export function readEnvelope(body: unknown): Envelope {
  if (typeof body !== 'object' || body === null) return {}
  const { success, code, msg, data, message } = body as Record<string, unknown>
  return {
    success: success === true,
    code: typeof code === 'number' ? code : undefined,
    msg: textOrNone(msg),
    message: textOrNone(message),
    data,
  }
}
