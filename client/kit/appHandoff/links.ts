/** Links on the handoff host. The phone's system gives them to the app where it is installed. */
import { isSupportedRegion, type Region } from '@/core/region'
import { isValidCallCode } from '@shared/callCode'
import { parseUrl } from '@shared/util/url'

declare global {
  interface ImportMetaEnv {
    readonly VITE_APP_HANDOFF_ORIGIN?: string
  }
}

export type AppHandoffTarget =
  | { type: 'home'; region: Region }
  | { type: 'call'; region: Region; callCode: string }
  | { type: 'speech_share'; region: Region; shareCode: string }

const HOME_PATH = '/home'
const SHARE_SEGMENT = 'speech-share'

/**
 * Exactly 12 ASCII letters or digits, so a valid code has nothing to escape in a path.
 */
export const isValidShareCode = (code: string): boolean => /^[A-Za-z0-9]{12}$/.test(code)

const isPlainHttps = (url: URL): boolean => url.protocol === 'https:' && !url.username && !url.password

/** Empty unless the setting is a bare https origin; without one nothing is offered or followed. */
export function getAppHandoffOrigin(setting = import.meta.env.VITE_APP_HANDOFF_ORIGIN): string {
  const url = parseUrl(setting)
  // A bare host parses with the path /, so a slash at the end of the setting makes no difference,
  // and url.origin leaves it out.
  return url && isPlainHttps(url) && url.pathname === '/' && !url.search && !url.hash ? url.origin : ''
}

export function normalizeRegion(text: string | null | undefined, fallback: Region): Region {
  const region = text?.trim().toLowerCase()
  return isSupportedRegion(region) ? region : fallback
}

/** Empty where no link can be offered. */
export function buildAppHandoffUrl(target: AppHandoffTarget, origin = getAppHandoffOrigin()): string {
  // A wrong call code gives no link, while a wrong share code falls through to the home link
  // below.
  if (!origin || (target.type === 'call' && !isValidCallCode(target.callCode))) return ''
  const isShare = target.type === 'speech_share' && isValidShareCode(target.shareCode)
  const path = isShare ? `/${SHARE_SEGMENT}/${encodeURIComponent(target.shareCode)}` : HOME_PATH
  const query = new URLSearchParams({ region: target.region, source: 'web' })
  if (target.type === 'call') query.set('callCode', target.callCode)
  return `${origin}${path}?${query}`
}

/**
 * Finds a code only where the path is the share segment and one valid code. Empty parts are
 * dropped, so doubled or closing slashes don't matter, but a third part makes it no share.
 */
function shareCodeIn(path: string): string | null {
  const [first, second = '', ...more] = path.split('/').filter(Boolean)
  if (first !== SHARE_SEGMENT || more.length > 0) return null
  try {
    const code = decodeURIComponent(second)
    return isValidShareCode(code) ? code : null
  } catch {
    // A broken escape is no code.
    return null
  }
}

/**
 * Null for an address that must not be followed; whatever else is on the origin yields a target,
 * at the least home.
 */
export function parseAppHandoffUrl(
  address: string,
  fallbackRegion: Region,
  origin = getAppHandoffOrigin(),
): AppHandoffTarget | null {
  const url = parseUrl(address)
  // The protocol is checked besides the origin, because a blob URL has the origin of the address
  // inside it.
  if (!origin || !url || !isPlainHttps(url) || url.origin !== origin) return null
  const region = normalizeRegion(url.searchParams.get('region'), fallbackRegion)
  const callCode = url.searchParams.get('callCode')
  // Presence decides, not content: an empty callCode is a broken call link and gives null instead
  // of home.
  if (url.pathname === HOME_PATH && callCode !== null) {
    return isValidCallCode(callCode) ? { type: 'call', region, callCode } : null
  }
  const shareCode = shareCodeIn(url.pathname)
  return shareCode ? { type: 'speech_share', region, shareCode } : { type: 'home', region }
}
