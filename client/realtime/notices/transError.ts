/** Why a task operation failed. The values are their own names: they travel in diagnostics. */
export const TransErrorType = {
  AUTH_ERROR: 'AUTH_ERROR',
  DEVICE_ERROR: 'DEVICE_ERROR',
  NOT_CHOOSE_DEVICE_WARNING: 'NOT_CHOOSE_DEVICE_WARNING',
  NETWORK_ERROR: 'NETWORK_ERROR',
  STATE_ERROR: 'STATE_ERROR',
  UNKNOWN_ERROR: 'UNKNOWN_ERROR',
} as const

export type TransErrorType = (typeof TransErrorType)[keyof typeof TransErrorType]

/** A failed task operation. Its message is already in the user's language. */
export class TransError extends Error {
  override readonly name = 'TransError'

  constructor(
    readonly type: TransErrorType,
    message: string,
    readonly data?: unknown,
  ) {
    super(message)
  }
}

/** The service was reached, and refuses in its own words. */
export class ServiceRefusal extends TransError {
  constructor(message: string) {
    super(TransErrorType.UNKNOWN_ERROR, message)
  }
}
