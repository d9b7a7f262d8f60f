/** Invitation links: how they are made, and read back from what somebody pasted or scanned. */
import { isValidCallCode } from '@shared/callCode'
import { parseUrl } from '@shared/util/url'
import { getCurrentRegion, getWebAppOrigin, isSupportedRegion, type Region } from '@/core/region'

const LONGEST_LINK = 2048
/** Lets a bare path pass for a link. The host can never resolve. */
const PLACEHOLDER_BASE = 'https://invite.invalid'
const INVITE_PATH = /^\/([^/]+)\/call\/([^/]+)\/?$/

export interface CallLinkInvite {
  region: Region
  callCode: string
}

export const buildCallLink = (callCode: string): string =>
  `${getWebAppOrigin()}/${getCurrentRegion()}/call/${encodeURIComponent(callCode)}`

/** Any host will do: only the region and the code are used, and those at our own service. */
export function parseCallLinkInvite(text: string): CallLinkInvite | null {
  const link = text.trim()
  const url = link && link.length <= LONGEST_LINK ? parseUrl(link, PLACEHOLDER_BASE) : null
  if (url?.protocol !== 'https:' && url?.protocol !== 'http:') return null
  const [, region, callCode = ''] = INVITE_PATH.exec(url.pathname) ?? []
  return isSupportedRegion(region) && isValidCallCode(callCode) ? { region, callCode } : null
}
