/*
 * Turns typed or pasted text into a route or a message key. A call invitation is only parsed,
 * while a room ID must first fit the pattern and is then looked up at the service.
 */
import type { RouteLocationNamedRaw } from 'vue-router'
import type { MessageKey } from '@/locales'
import { isShareEnded, isSpeechShareInvalidError } from '../api/shareRules'
import { speechShareApi } from '../api/speechShareApi'
import { callPage, viewerPage } from './destinations'
import { SPEECH_SHARE_CODE_PATTERN } from './shareCode'

export type JoinMode = 'speech' | 'call'

/** The page for what somebody has typed or pasted, or the message that says why there is none. */
export async function findRoom(mode: JoinMode, typed: string): Promise<RouteLocationNamedRaw | MessageKey> {
  if (mode === 'call') return callPage(typed) ?? 'callLink.invalidInviteLink'
  const code = typed.trim()
  // A pasted link stops here too, since its colon and slashes don't fit, and no request is made.
  if (!SPEECH_SHARE_CODE_PATTERN.test(code)) return 'speechShare.joinRoomInvalid'
  try {
    const room = await speechShareApi.resolvePublicSession(code)
    // Null also comes when the release switch is off.
    if (!room) return 'speechShare.joinRoomNotFound'
    return isShareEnded(room.status) ? 'speechShare.viewerUnavailableEndedTitle' : viewerPage(code)
  } catch (error) {
    return isSpeechShareInvalidError(error)
      ? 'speechShare.joinRoomNotFound'
      : 'speechShare.viewerConnectionError'
  }
}
