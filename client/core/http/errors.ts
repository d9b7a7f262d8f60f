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

/** Whether the service answered and refused. Without an answer it may have done what it was asked. */
export const isRefusal = (error: unknown): boolean =>
  error instanceof BusinessError || describeFailure(error).businessCode !== undefined

/** The signed-in user, or their region, changed while the call was on its way. */
export const SESSION_IDENTITY_CHANGED = 'session_identity_changed'
