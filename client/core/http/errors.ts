/** How a failed call tells its caller what the service said. */

/** The service's own words about a failure; transport errors carry them too when there was an answer. */
export interface ServiceFailure {
  businessCode?: number
  responseData?: unknown
  responseMessage?: string
}

/** The service answered and refused. */
export class BusinessError extends Error implements ServiceFailure {
  override readonly name = 'BusinessError'
  readonly businessCode?: number
  readonly responseData?: unknown
  readonly responseMessage?: string

  constructor(message: string, failure: ServiceFailure = {}) {
    super(message)
    this.businessCode = failure.businessCode
    this.responseData = failure.responseData
    this.responseMessage = failure.responseMessage
  }
}

/** Something else has answered, such as a network that wants its own sign-in first. */
export class UnreadableAnswerError extends BusinessError {}

/** The service reported success, but its data isn't what the call's schema asks for. */
export class UnexpectedAnswerError extends Error {
  override readonly name = 'UnexpectedAnswerError'
  /** Which fields fail, for the log; the message is for the user. */
  readonly details: string

  constructor(message: string, details: string) {
    super(message)
    this.details = details
  }
}

/** What a rejected call says, whichever kind of error it rejected with. */
export function describeFailure(error: unknown): ServiceFailure & { status?: number } {
  if (typeof error !== 'object' || error === null) return {}
  const { businessCode, responseData, responseMessage, response } = error as ServiceFailure & {
    response?: { status?: number }
  }
  return { businessCode, responseData, responseMessage, status: response?.status }
}

/** The service doesn't have it any more. */
export function isGone(error: unknown): boolean {
  const { status, businessCode } = describeFailure(error)
  return status === 404 || businessCode === 404
}

/** Too slow, and too many at once. */
const ASK_LATER = [408, 429]

/**
 * What the service has said to a call that failed: that it won't do it, or that it has no time now. When it is
 * `unknown`, nothing was heard that can be read, and it may have done what it was asked.
 */
export function outcomeOf(error: unknown): 'refused' | 'later' | 'unknown' {
  const { status, businessCode } = describeFailure(error)
  if (ASK_LATER.includes(status ?? businessCode ?? 0)) return 'later'
  if (status !== undefined) return status >= 500 ? 'later' : 'refused'
  const isAnswer = error instanceof BusinessError && !(error instanceof UnreadableAnswerError)
  return isAnswer || businessCode !== undefined ? 'refused' : 'unknown'
}

/** The signed-in user, or their region, changed while the call was on its way. */
export const SESSION_IDENTITY_CHANGED = 'session_identity_changed'
