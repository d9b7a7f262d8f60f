/** The page that a code, an invitation or a scanned text leads to. Always one of ours, whatever host a link names. */
import type { RouteLocationNamedRaw } from 'vue-router'
import { getCurrentRegion } from '@/core/region'
import { RouteName } from '@/core/routes'
import { parseCallLinkInvite } from '@/features/call'
import { parseSpeechShareCode, SPEECH_SHARE_CODE_PATTERN } from './shareCode'

export const MAX_LINK_LENGTH = 2048

export const viewerPage = (shareCode: string): RouteLocationNamedRaw => ({
  name: RouteName.SPEECH_SHARE_VIEWER,
  params: { region: getCurrentRegion(), shareCode },
})

export function callPage(invitation: string): RouteLocationNamedRaw | null {
  const call = parseCallLinkInvite(invitation)
  return call && { name: RouteName.CALL_LINK_GUEST, params: { region: call.region, callCode: call.callCode } }
}

export function pageOfScannedText(text: string): RouteLocationNamedRaw | null {
  if (text.length > MAX_LINK_LENGTH) return null
  const code = parseSpeechShareCode(text) ?? ''
  return callPage(text) ?? (SPEECH_SHARE_CODE_PATTERN.test(code) ? viewerPage(code) : null)
}
