import type { ApiEnvelope } from './types'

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
