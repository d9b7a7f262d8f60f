/** When an invitation may be passed on, and the ways out of the client for it. */
import type { CallLinkSession } from '@shared/service/call'
import { parseUrl } from '@shared/util/url'
import { toOwnTime } from '@/core/http'
import {
  desktopApi,
  isBrowser,
  isNativeFeatureSupported,
  NATIVE_FEATURE,
  PHONE_PLUGIN,
  phonePlugin,
} from '@/core/platform'
import { openUrlInOtherBrowser } from '@/core/versions'

declare global {
  interface ImportMetaEnv {
    /** Where WhatsApp takes a text to share. */
    readonly VITE_WHATSAPP_SHARE_ORIGIN?: string
  }
}

/**
 * With `||`, an empty variable falls back to the default just as an unset one does.
 */
const WHATSAPP_ORIGIN = import.meta.env.VITE_WHATSAPP_SHARE_ORIGIN || 'https://wa.me'

/**
 * The methods used of the phone's plugin. Both take one text that already contains the link.
 */
interface SharePlugin {
  shareText(options: { text: string }): Promise<unknown>
  shareWhatsAppInvitation(options: { text: string }): Promise<unknown>
}

/**
 * Whole seconds, rounded down and never below 0: 61,900 ms left give 61, and 999 ms give 0, which
 * canShareInvite takes as expired. A missing or non-finite expiry gives 0 too, so such an
 * invitation can't be passed on.
 */
export const inviteSecondsLeft = (expiresAt: number | undefined, now: number): number =>
  expiresAt !== undefined && Number.isFinite(expiresAt)
    ? Math.max(0, Math.floor((toOwnTime(expiresAt) - now) / 1000))
    : 0

export function isSafeShareLink(link: string): boolean {
  const url = parseUrl(link)
  return url !== null && ['https:', 'http:'].includes(url.protocol) && !url.username && !url.password
}

/**
 * The time comes in as an argument, so a computed that passes a ticking clock turns false by
 * itself when the invitation runs out. A null session already fails at the status.
 */
export const canShareInvite = (
  isEnabled: boolean,
  session: Pick<CallLinkSession, 'status' | 'guestJoined' | 'expiresAt'> | null,
  link: string,
  now: number,
): boolean =>
  isEnabled &&
  session?.status === 'waiting' &&
  !session.guestJoined &&
  inviteSecondsLeft(session.expiresAt, now) > 0 &&
  isSafeShareLink(link)

export const fullInvitation = (message: string, link: string): string => `${message}\n${link}`

/**
 * The phone's plugin is tried first, then the desktop, then the browser. Only the browser takes
 * the link apart from the text, so it gets the bare message; with the full text the link could
 * appear twice.
 */
export async function shareInviteText(title: string, message: string, url: string): Promise<unknown> {
  const text = fullInvitation(message, url)
  const [phone, desktop] = [phonePlugin<SharePlugin>(PHONE_PLUGIN.rovaraDir), desktopApi()]
  if (phone && isNativeFeatureSupported(NATIVE_FEATURE.ANDROID_TEXT_SHARE)) return phone.shareText({ text })
  if (desktop?.shareText && isNativeFeatureSupported(NATIVE_FEATURE.DESKTOP_WINDOWS_TEXT_SHARE)) {
    return desktop.shareText(title, text)
  }
  // Thrown rather than passed over, so that the caller can show that sharing failed.
  if (typeof navigator.share !== 'function') throw new Error('System share unavailable')
  return navigator.share({ title, text: message, url })
}

export async function openWhatsAppInvite(text: string): Promise<void> {
  const phone = phonePlugin<SharePlugin>(PHONE_PLUGIN.rovaraDir)
  if (phone && isNativeFeatureSupported(NATIVE_FEATURE.IOS_WHATSAPP_INVITATION_SHARE)) {
    return void (await phone.shareWhatsAppInvitation({ text }))
  }
  const link = `${WHATSAPP_ORIGIN}/?text=${encodeURIComponent(text)}`
  if (!isBrowser()) return openUrlInOtherBrowser(link)
  // With "noopener" the answer would be null for a window that has opened, too.
  const opened = window.open(link, '_blank')
  if (!opened) throw new Error('WHATSAPP_WINDOW_BLOCKED')
  // Does by hand what "noopener" would have done: the opened page gets no hold on this window.
  opened.opener = null
}
