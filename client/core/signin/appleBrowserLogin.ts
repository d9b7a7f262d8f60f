/**
 * Sign-in with Apple on Android: Apple's page runs in the system browser, answers the service, and the
 * service sends the user back through an app link with a one-time ticket.
 */
import { isAndroidApp, phonePlugin } from '../platform/plugins'
import type { Region } from '../region/endpoints'
import { getAppleRedirectUrl } from '../region/links'
import { getCurrentRegion } from '../region/region'
import { randomSecret } from './secret'
import { SocialLoginService } from './socialLogin'

const AUTHORIZE_URL = 'https://appleid.apple.com/auth/authorize'
const TIME_LIMIT_MS = 300_000

export interface AppleBrowserTicket {
  ticket: string
  state: string
}

/** The query of an app link; absent parameters are null or left out. */
export interface AppleLoginLink {
  state?: string | null
  success?: string | null
  ticket?: string | null
  token?: string | null
}

interface PendingSignIn {
  state: string
  region: Region
  expiresAt: number
  timer: ReturnType<typeof setTimeout>
  complete(ticket: AppleBrowserTicket): void
  fail(error: Error): void
}

interface BrowserPlugin {
  open(options: { url: string }): Promise<unknown>
}

let pending: PendingSignIn | null = null

function takePending(): PendingSignIn | null {
  const taken = pending
  pending = null
  if (taken) clearTimeout(taken.timer)
  return taken
}

export function cancelPendingAppleBrowserLogin(): void {
  takePending()?.fail(new Error('apple_login_cancelled'))
}

function buildAuthorizeUrl(state: string): string {
  const clientId = SocialLoginService.appleClientId()
  const redirectUrl = getAppleRedirectUrl()
  if (!clientId || !redirectUrl) throw new Error('apple_login_configuration_missing')
  const address = new URL(AUTHORIZE_URL)
  address.search = new URLSearchParams({
    client_id: clientId,
    redirect_uri: redirectUrl,
    response_type: 'code',
    response_mode: 'form_post',
    scope: 'name email',
    state,
  }).toString()
  return address.href
}

async function openSystemBrowser(url: string): Promise<void> {
  const browser = phonePlugin<BrowserPlugin>('Browser')
  if (!browser) throw new Error('The phone shell has no browser plugin')
  await browser.open({ url })
}

export async function startAndroidAppleBrowserLogin(): Promise<AppleBrowserTicket> {
  if (!isAndroidApp()) throw new Error('apple_android_only')
  cancelPendingAppleBrowserLogin()
  const state = `v1.${randomSecret()}`
  const url = buildAuthorizeUrl(state)
  return new Promise<AppleBrowserTicket>((complete, fail) => {
    const signIn: PendingSignIn = {
      state,
      region: getCurrentRegion(),
      expiresAt: Date.now() + TIME_LIMIT_MS,
      timer: setTimeout(cancelPendingAppleBrowserLogin, TIME_LIMIT_MS),
      complete,
      fail,
    }
    pending = signIn
    openSystemBrowser(url).catch((error: unknown) => {
      console.error("[SocialLoginService] Apple's page did not open:", error)
      if (pending === signIn) cancelPendingAppleBrowserLogin()
    })
  })
}

/** Any application can send an app link, so it counts only when it fits the sign-in that waits for it. */
function isAnswerTo(signIn: PendingSignIn, link: AppleLoginLink): boolean {
  return (
    isAndroidApp() &&
    link.state === signIn.state &&
    getCurrentRegion() === signIn.region &&
    Date.now() < signIn.expiresAt &&
    // Only tickets are exchanged: a link that brings a token would sign the user in as somebody else.
    link.token == null &&
    (link.success !== 'true' || Boolean(link.ticket))
  )
}

/** Whether the link belonged to the waiting sign-in and has ended it. */
export function handleAppleLoginCallback(link: AppleLoginLink): boolean {
  if (!pending || !isAnswerTo(pending, link)) return false
  const { complete, fail, state } = takePending()!
  if (link.success === 'true') complete({ ticket: link.ticket!, state })
  else fail(new Error('apple_login_failed'))
  return true
}
