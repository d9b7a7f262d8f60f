/** The window of Google's sign-in page comes back to this client, only to hand over its answer. */

export const GOOGLE_ANSWER_CHANNEL = 'rovuze-google-sign-in'
export const GOOGLE_STATE_PREFIX = 'google.v1.'

export interface GoogleAnswer {
  state: string
  idToken: string | null
  accessToken: string | null
  error: string | null
}

/**
 * To be called before anything else when the client starts. In the window that comes back from Google it
 * delivers the answer, closes the window and says true: nothing else should start there. A window that
 * the user has opened stays, and becomes an ordinary one.
 */
export function finishGoogleWebLogin(): boolean {
  const answer = new URLSearchParams(location.hash.slice(1))
  const state = answer.get('state') ?? ''
  if (!state.startsWith(GOOGLE_STATE_PREFIX)) return false
  const channel = new BroadcastChannel(GOOGLE_ANSWER_CHANNEL)
  channel.postMessage({
    state,
    idToken: answer.get('id_token'),
    accessToken: answer.get('access_token'),
    error: answer.get('error'),
  } satisfies GoogleAnswer)
  channel.close()
  history.replaceState(null, '', location.pathname)
  window.close()
  return window.closed
}
