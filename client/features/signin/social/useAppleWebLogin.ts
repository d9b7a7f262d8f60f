import { onScopeDispose } from 'vue'
import { t } from '@/locales'
import { type AppleAuthorization, listenToApple, prepareAppleWindow } from './appleWeb'

export const APPLE_LOGIN_REPEAT_GUARD_MS = 2000

export interface AppleWebLoginOptions {
  /** Apple has confirmed who the user is. */
  onToken(identityToken: string): Promise<void>
  onFailure(text: string): void
}

/**
 * Apple's window for one button. Its outcomes reach every button of the page: only the one that was
 * pressed, and only for the state that it drew, may act on them.
 */
export function useAppleWebLogin({ onToken, onFailure }: AppleWebLoginOptions): () => Promise<void> {
  let awaitedState: string | null = null
  let isHandling = false
  let lastHandledAt = Number.NEGATIVE_INFINITY

  async function readAnswer({ id_token: token, state }: AppleAuthorization, expected: string): Promise<void> {
    if (!token) throw new Error(t('uiText.loginTokenMissing'))
    if (state !== expected) throw new Error(t('uiText.loginTryAgain'))
    await onToken(token)
  }

  async function succeed(authorization: AppleAuthorization): Promise<void> {
    const expected = awaitedState
    awaitedState = null
    if (expected === null || isHandling) return
    if (Date.now() - lastHandledAt < APPLE_LOGIN_REPEAT_GUARD_MS) return
    isHandling = true
    lastHandledAt = Date.now()
    try {
      await readAnswer(authorization, expected)
    } catch (error) {
      onFailure((error instanceof Error && error.message) || t('uiText.loginTryAgain'))
    } finally {
      isHandling = false
    }
  }

  function fail(reason: string | undefined): void {
    if (awaitedState === null) return
    awaitedState = null
    onFailure(
      reason === 'popup_closed_by_user' ? t('uiText.loginCancelled') : reason || t('uiText.loginTryAgain'),
    )
  }

  onScopeDispose(listenToApple({ success: (authorization) => void succeed(authorization), failure: fail }))

  /** Resolves when the window has closed; the outcome comes by itself. Rejects when none opened. */
  return async function signInWithApple(): Promise<void> {
    const state = crypto.randomUUID()
    awaitedState = state
    const apple = await prepareAppleWindow(state).catch((error: unknown) => {
      awaitedState = null
      throw error
    })
    try {
      await apple.signIn()
    } catch (error) {
      console.warn('[SignIn] Apple ended the sign-in:', error)
      // Its own event says why, and may come a moment later.
      setTimeout(() => {
        if (awaitedState === state) awaitedState = null
      })
    }
  }
}
