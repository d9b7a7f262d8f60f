/**
 * Google sign-in where no phone plugin exists. Google's page opens in a window of its own, which hands its
 * answer over and closes.
 */
import { readClaims } from '../credentials/token'
import { GOOGLE_ANSWER_CHANNEL, GOOGLE_STATE_PREFIX, type GoogleAnswer } from './googleReturn'
import { randomSecret } from './secret'
import type { SocialLoginPlugin } from './types'

declare global {
  interface ImportMetaEnv {
    /** Another authorisation page, for work without the real one. */
    readonly VITE_GOOGLE_AUTHORIZE_URL?: string
  }
}

const AUTHORIZE_URL = 'https://accounts.google.com/o/oauth2/v2/auth'
const WINDOW_FEATURES = 'popup,width=500,height=640'
const CLOSED_CHECK_MS = 500
/** A window that closes itself has sent its answer just before. */
const LAST_ANSWER_MS = 1000

/**
 * A refusal becomes `user_cancelled`, while other error codes pass as they are. Without an ID
 * token the result is empty and no nonce is compared.
 */
function readAnswer({ idToken, accessToken, error }: GoogleAnswer, nonce: string): Record<string, unknown> {
  if (error) throw new Error(error === 'access_denied' ? 'user_cancelled' : error)
  if (!idToken) return {}
  const { nonce: answeredNonce, name, email, picture } = readClaims(idToken)
  // The state only shows which login an answer is for; the nonce inside the token ties the proof
  // itself to this login.
  if (answeredNonce !== nonce) throw new Error('google_login_nonce_mismatch')
  return { idToken, accessToken, name, email, imageUrl: picture }
}

function waitForAnswer(state: string, opened: Window): Promise<GoogleAnswer> {
  const channel = new BroadcastChannel(GOOGLE_ANSWER_CHANNEL)
  let closedCheck: ReturnType<typeof setInterval> | undefined
  let lastWait: ReturnType<typeof setTimeout> | undefined
  return new Promise<GoogleAnswer>((resolve, reject) => {
    channel.addEventListener('message', ({ data }: MessageEvent<GoogleAnswer>) => {
      // Every waiting login of this origin hears the channel, so an answer with another state is
      // left to its owner.
      if (data?.state === state) resolve(data)
    })
    // Closing the other window raises no event here, so its flag is polled. A window closed at 700
    // ms is noticed at 1000 and given up at 2000; an answer that arrives in between still wins.
    closedCheck = setInterval(() => {
      if (!opened.closed) return
      // Otherwise each further check would start another last wait, and only the newest could be
      // cleared.
      clearInterval(closedCheck)
      lastWait = setTimeout(() => reject(new Error('popup_closed_by_user')), LAST_ANSWER_MS)
    }, CLOSED_CHECK_MS)
  }).finally(() => {
    clearInterval(closedCheck)
    clearTimeout(lastWait)
    channel.close()
  })
}

/**
 * The client is kept in the closure, so `initialize` has to come before `login`, which otherwise
 * refuses.
 */
export function createGoogleWebPlugin(): SocialLoginPlugin {
  let client: { id: string; redirectUrl: string } | null = null

  return {
    async initialize({ google }) {
      if (!google) throw new Error('Google sign-in is not configured')
      client = { id: String(google.webClientId), redirectUrl: String(google.redirectUrl ?? location.origin) }
    },
    async login({ provider }) {
      if (provider !== 'google' || !client) throw new Error(`Sign-in with ${provider} is not available here`)
      const state = GOOGLE_STATE_PREFIX + randomSecret()
      const nonce = randomSecret()
      const address = new URL(import.meta.env.VITE_GOOGLE_AUTHORIZE_URL || AUTHORIZE_URL)
      address.search = new URLSearchParams({
        client_id: client.id,
        redirect_uri: client.redirectUrl,
        response_type: 'token id_token',
        scope: 'openid email profile',
        prompt: 'select_account',
        state,
        nonce,
      }).toString()
      // Nothing is awaited before this, because browsers tend to block a window that doesn't open
      // directly from the user's click.
      const opened = window.open(address, '_blank', WINDOW_FEATURES)
      if (!opened) throw new Error('popup_blocked')
      return { result: readAnswer(await waitForAnswer(state, opened), nonce) }
    },
    async logout() {
      // The page keeps no session with Google.
    },
  }
}
