/*
 * Runs one captcha challenge from loading the vendor's script to a single outcome. The loaded
 * script leads to start, the vendor then hands its instance to show, and its callbacks, the timers
 * and the caller's signal end in settle. One timer variable serves both waits: up to 3 s for the
 * instance, then up to 120 s for the answer.
 */
import { CaptchaError, type CaptchaInstance, loadCaptchaScript } from './vendor'

const INSTANCE_LIMIT_MS = 3000
const ANSWER_LIMIT_MS = 120_000
const VENDOR_TIMEOUT_MS = 5000
const LONGEST_TOKEN = 32_768

export interface CaptchaVerificationRequest {
  prefix: string
  region: string
  sceneId: string
  /** Selectors of the host element and of its hidden button. */
  element: string
  button: string
  signal: AbortSignal
}
/** A token; null when cancelled (stop silently); undefined when unavailable (send without a token). */
export type CaptchaOutcome = string | null | undefined

const isToken = (value: unknown): value is string =>
  typeof value === 'string' && value.trim() !== '' && value.length <= LONGEST_TOKEN

function hide(instance: CaptchaInstance | undefined): void {
  try {
    instance?.hide()
  } catch (error) {
    // The outcome stands, whatever becomes of the popup.
    console.debug('[Captcha] Not hidden:', error)
  }
}

/** One popup challenge; the first outcome counts. Fails with `captchaFailed` where the user did not pass. */
export function runCaptchaVerification(request: CaptchaVerificationRequest): Promise<CaptchaOutcome> {
  const { prefix, region, sceneId, element, button, signal } = request
  return new Promise((resolve, reject) => {
    let isSettled = false
    let hasFailedAttempt = false
    let instance: CaptchaInstance | undefined
    let timer: ReturnType<typeof setTimeout> | undefined

    // The one exit: it stops the timer, drops the abort listener and hides the popup before the
    // promise ends.
    function settle(outcome: CaptchaOutcome, isFailure = false): void {
      if (isSettled) return
      isSettled = true
      clearTimeout(timer)
      signal.removeEventListener('abort', cancel)
      hide(instance)
      if (isFailure) reject(new CaptchaError('captchaFailed'))
      else resolve(outcome)
    }
    const cancel = (): void => settle(null)
    // After a failed attempt a breakdown counts as not passed, so it doesn't lead to a request
    // without a token.
    const unavailable = (): void => settle(undefined, hasFailedAttempt)

    function show(given: CaptchaInstance): void {
      // The instance can arrive after an abort or a timeout, and its popup must not stay open
      // then.
      if (isSettled) return hide(given)
      instance = given
      clearTimeout(timer)
      timer = setTimeout(() => settle(null, hasFailedAttempt), ANSWER_LIMIT_MS)
      try {
        given.show()
        given.startTracelessVerification()
      } catch {
        unavailable()
      }
    }
    function start(): void {
      // The caller may have aborted while the script was loading.
      if (isSettled) return
      timer = setTimeout(unavailable, INSTANCE_LIMIT_MS)
      window.initAliyunCaptcha?.({
        SceneId: sceneId,
        mode: 'popup',
        element,
        button,
        slideStyle: { width: 320, height: 40 },
        timeout: VENDOR_TIMEOUT_MS,
        success: (parameter) => (isToken(parameter) ? settle(parameter) : settle(null, true)),
        // Not the end: a later success still gives the token. Only a timeout or a breakdown after
        // this makes it a failure.
        fail: () => void (hasFailedAttempt = true),
        getInstance: show,
        onError: unavailable,
        onClose: (reason) => void (reason === 'userDismiss' && cancel()),
      })
    }

    // A signal that is already aborted sends no further event.
    if (signal.aborted) return cancel()
    signal.addEventListener('abort', cancel)
    if (sceneId) loadCaptchaScript(prefix, region).then(start).catch(unavailable)
    else unavailable()
  })
}
