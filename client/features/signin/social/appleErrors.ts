/** How the sign-in of a phone, a Mac or a provider's window says that it ended. */

interface SignInFailure {
  message?: string
  cancelled?: boolean
  domain?: string
  code?: number | string
}

const AUTHORIZATION_ERROR = 'com.apple.AuthenticationServices.AuthorizationError'
const UNKNOWN_AUTHORIZATION_ERROR = 1000

const read = (error: unknown): SignInFailure =>
  typeof error === 'object' && error !== null ? (error as SignInFailure) : {}

export const wasCancelled = (error: unknown): boolean =>
  /popup_closed|user_cancelled/.test(read(error).message ?? '')

/** Apple's own sheet can't serve this user or this build, but its page can. */
export function isAppleAuthorizationError(error: unknown): boolean {
  const { cancelled, code, domain = '', message = '' } = read(error)
  if (cancelled === true) return false
  return (
    code === UNKNOWN_AUTHORIZATION_ERROR ||
    domain.includes(AUTHORIZATION_ERROR) ||
    message.includes(AUTHORIZATION_ERROR) ||
    message.includes(`AuthorizationError error ${UNKNOWN_AUTHORIZATION_ERROR}`)
  )
}
