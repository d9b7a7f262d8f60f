/**
 * Apple's sign-in script: one script element for all buttons, and its outcomes, which it reports as
 * events of the document.
 */
import { VENDOR_SCRIPTS } from '@shared/vendorScripts'
import { getAppleRedirectUrl } from '@/core/region'
import { t } from '@/locales'
import './availability'

/**
 * Counted from each wait, even if the script element was in the page before.
 */
export const APPLE_SDK_LOAD_TIMEOUT_MS = 5000
const SCRIPT_ID = 'apple-signin-script'
const SCRIPT_URL = import.meta.env.VITE_APPLE_SIGN_IN_SCRIPT || VENDOR_SCRIPTS.appleSignIn

interface AppleSettings {
  clientId: string
  scope: string
  redirectURI: string
  state: string
  usePopup: boolean
}

/**
 * Both fields are optional, since an event without details is passed on as an empty object.
 */
export interface AppleAuthorization {
  id_token?: string
  state?: string
}

interface AppleLibrary {
  auth: { init(settings: AppleSettings): void; signIn(): Promise<unknown> }
}

declare global {
  interface Window {
    AppleID?: AppleLibrary
  }
}

/**
 * Looked up anew each time, because the script sets `window.AppleID` only when it has run.
 */
const library = (): AppleLibrary['auth'] | undefined => window.AppleID?.auth

function createScript(): HTMLScriptElement {
  const script = document.createElement('script')
  script.id = SCRIPT_ID
  script.src = SCRIPT_URL
  script.async = true
  return script
}

/**
 * Waits on the element already in the page, or adds one. The abort signal ties the timer and both
 * listeners together, so whichever outcome comes first clears away the others.
 */
function waitForScript(): Promise<void> {
  const known = document.getElementById(SCRIPT_ID)
  const script = known ?? createScript()
  const ended = new AbortController()
  const { signal } = ended
  return new Promise<void>((resolve, reject) => {
    const fail = (key: 'auth.appleLoginSdkLoadFailed' | 'auth.appleLoginSdkLoadTimeout'): void =>
      reject(new Error(t(key)))
    const timer = setTimeout(() => fail('auth.appleLoginSdkLoadTimeout'), APPLE_SDK_LOAD_TIMEOUT_MS)
    signal.addEventListener('abort', () => clearTimeout(timer))
    // Loading alone isn't enough: a script that arrives but doesn't define the library counts as
    // failed.
    script.addEventListener('load', () => (library() ? resolve() : fail('auth.appleLoginSdkLoadFailed')), {
      signal,
    })
    script.addEventListener('error', () => fail('auth.appleLoginSdkLoadFailed'), { signal })
    // Added only after the listeners are in place, so neither event can be missed.
    if (!known) document.head.append(script)
  })
    .catch((error: unknown) => {
      // A script element fetches only once, so a failed one has to go before the next call can try
      // with a new one.
      if (!library()) script.remove()
      throw error
    })
    .finally(() => ended.abort())
}

let loading: Promise<void> | null = null

/** Resolves once the script stands; a failed load is tried again by the next call. */
export async function loadAppleSignInSdk(): Promise<void> {
  if (library()) return
  // Buttons that ask at the same time share one wait. It is cleared on success too, as `library()`
  // then answers the next call.
  loading ??= waitForScript().finally(() => {
    loading = null
  })
  await loading
}

/** Readies Apple's window. The outcome arrives through the events below, marked with the same state. */
export async function prepareAppleWindow(state: string): Promise<Pick<AppleLibrary['auth'], 'signIn'>> {
  await loadAppleSignInSdk()
  const auth = library()
  if (!auth) throw new Error(t('auth.appleLoginSdkInitFailed'))
  // Done at every call and not just after the load, because each call brings its own state.
  auth.init({
    clientId: import.meta.env.VITE_APPLE_SERVICE_ID ?? '',
    scope: 'name email',
    redirectURI: getAppleRedirectUrl() ?? '',
    state,
    usePopup: true,
  })
  return auth
}

export interface AppleOutcomeHandlers {
  success(authorization: AppleAuthorization): void
  failure(reason: string | undefined): void
}

/** Listens to Apple's outcomes until the returned function is called. */
export function listenToApple({ success, failure }: AppleOutcomeHandlers): () => void {
  const onSuccess = (event: Event): void => {
    const detail = (event as CustomEvent<{ authorization?: AppleAuthorization } | undefined>).detail
    success(detail?.authorization ?? {})
  }
  const onFailure = (event: Event): void =>
    failure((event as CustomEvent<{ error?: string } | undefined>).detail?.error)
  // The document is shared, so every listener hears each outcome, whichever button began it; the
  // state in the authorization tells them apart.
  document.addEventListener('AppleIDSignInOnSuccess', onSuccess)
  document.addEventListener('AppleIDSignInOnFailure', onFailure)
  // Removal needs the very same functions, which is why they are kept as constants. Without this
  // call the handlers would go on hearing later sign-ins.
  return () => {
    document.removeEventListener('AppleIDSignInOnSuccess', onSuccess)
    document.removeEventListener('AppleIDSignInOnFailure', onFailure)
  }
}
