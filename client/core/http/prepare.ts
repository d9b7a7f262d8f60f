/** What happens to a call before it is sent: signature, headers, identity check, loading mask. */
import axios, { AxiosError } from 'axios'
import { getCurrentLocale, t } from '@/locales'
import { readCredentials } from '../credentials/record'
import { cachedAccessDeviceIdentity } from '../device/identity'
import { getDeviceInfoHeaders } from '../device/infoHeaders'
import { versionPort } from '../platform/ports'
import { isServiceAddress } from '../region/addresses'
import { getCurrentRegion, getTimeZone } from '../region/region'
import { SESSION_IDENTITY_CHANGED } from './errors'
import { identityIsGone } from './identityCheck'
import { loadingPort, onboardingPort, requestDiagnosticsPort } from './ports'
import type { PreparedCall } from './types'
import { addWorkspace } from './workspace'

const SIGN_IN_PATHS = [
  '/user/loginWithVerifyCode',
  '/user/loginWithVerifyCodeAndInvite',
  '/user/google/login',
  '/user/apple/login',
  '/user/wx/loginWithCode',
  '/user/wx/bindPhoneLogin',
]

/** Some headers are only useful to the service: without them the call goes out all the same. */
async function optional(step: () => void | Promise<void>): Promise<void> {
  try {
    // Awaiting here also brings the rejection of an asynchronous step into the catch; a bare call
    // would let it escape.
    await step()
  } catch (error) {
    console.debug('[request] A header was left out:', error)
  }
}

async function addExperiment({ url, headers }: PreparedCall): Promise<void> {
  // Query and fragment are cut off before the endings are compared: '/user/google/login?from=a'
  // counts as '/user/google/login'.
  const path = url?.split(/[?#]/)[0] ?? ''
  if (!SIGN_IN_PATHS.some((signInPath) => path.endsWith(signInPath))) return
  const credential = await onboardingPort.experimentCredential()
  if (!credential) return
  headers.set('X-Onboarding-Experiment', credential)
  onboardingPort.recordExperiment('signup_started')
}

/** A credential is valid in the region that issued it, and is shown to the service alone. */
function sign(call: PreparedCall): void {
  // A call that receiveFailure sends again already carries the replacement credential, and that
  // one must stay. A first attempt takes what is stored now, and identityIsGone later compares
  // against this same snapshot.
  call.credentialSnapshot ??= readCredentials()
  const { token, region } = call.credentialSnapshot
  if (!token || region !== getCurrentRegion()) {
    // A call sent again still has the headers of its first attempt, so a signature left from then
    // has to go.
    call.headers.delete('Authorization')
    return
  }
  // The check needs the joined address, since an absolute `url` takes the place of `baseURL`. It
  // comes before the header is set, so the token is never attached for a foreign host.
  if (!isServiceAddress(axios.getUri({ baseURL: call.baseURL, url: call.url }))) {
    throw new AxiosError('untrusted_service_address', AxiosError.ERR_BAD_REQUEST, call)
  }
  call.headers.set('Authorization', `Bearer ${token}`)
}

async function addDevice({ headers, omitDeviceIdentity }: PreparedCall): Promise<void> {
  // Both are fetched at once. This step isn't wrapped in `optional`, so a failure of either stops
  // the call.
  const [identity, info] = await Promise.all([
    omitDeviceIdentity ? null : cachedAccessDeviceIdentity(),
    getDeviceInfoHeaders(),
  ])
  headers.set(info)
  if (identity) headers.set({ 'X-Device-Type': identity.type, 'X-Device-Id': identity.id })
}

function addVersion({ headers }: PreparedCall): void {
  const { platform, distributionChannel, appVersionName, appVersionCode } = versionPort.running()
  if (platform) headers.set({ 'X-Platform': platform, 'X-Distribution-Channel': distributionChannel })
  if (appVersionName) headers.set('X-Platform-Version', appVersionName)
  // Compared with null, not by truthiness, so that a version code of 0 is still sent.
  if (appVersionCode !== null) headers.set('X-Platform-Version-Code', String(appVersionCode))
}

/**
 * The mask is opened through the call's own `progress`, which HttpClient.request uncovers when the
 * call settles; without one there is no mask. Defaults fill in only what is null or undefined, so
 * `lock: false` and an empty text are kept.
 */
function coverWindow({ progress, loadingInstance, onboardingLight }: PreparedCall): void {
  progress?.cover(() =>
    loadingPort.open({
      lock: loadingInstance?.lock ?? true,
      text: loadingInstance?.text ?? t('utils.request.loading'),
      background: loadingInstance?.background ?? 'rgba(0, 0, 0, 0.7)',
      onboardingLight: onboardingLight === true,
    }),
  )
}

/**
 * Order matters: the call is signed early, then several steps wait, and the user may change during
 * them. So the identity is checked after the last wait, and mask and diagnostics start only for a
 * call that passed.
 */
export async function prepareCall(call: PreparedCall): Promise<PreparedCall> {
  const { headers } = call
  call.askedAt = performance.now()
  call.onboardingLight ??= onboardingPort.isOnboardingLightActive()
  call.showError ??= true
  await optional(() => addExperiment(call))
  if (call.authMode !== 'independent') sign(call)
  headers.delete('token')
  // The platform writes this header itself, with the boundary that parts the form's fields.
  if (call.data instanceof FormData) headers.delete('Content-Type')
  await addDevice(call)
  headers.set({
    'X-Client-Capabilities': 'device-limit',
    'Accept-Language': getCurrentLocale(),
    'X-TimeZone': getTimeZone(),
  })
  await optional(() => addVersion(call))
  await optional(() => addWorkspace(call))
  // A refreshed token of the same account passes. This is a plain Error, which receiveFailure
  // hands to the caller without a message to the user.
  if (identityIsGone(call)) throw new Error(SESSION_IDENTITY_CHANGED)
  if (call.showLoading) coverWindow(call)
  requestDiagnosticsPort.startRequestDiagnostic(call)
  return call
}
