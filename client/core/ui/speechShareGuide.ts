/** Whether the speech-share guide has already opened by itself for the signed-in account. */
import { credentialIdentityKey } from '../credentials/token'
import { readLocalText, writeLocalMark } from '../platform/localText'
import { currentToken } from '../credentials/currentToken'

const KEY_PREFIX = 'rovuze_speech_share_feature_guide_auto_dismissed_v1:'

/** Holds within this run when the storage can't be written. */
const marked = new Set<string>()

function markKey(): string | null {
  const token = currentToken()
  return token ? KEY_PREFIX + credentialIdentityKey(token) : null
}

/** A guest has no mark and counts as dismissed: the guide never opens by itself for guests. */
export function isSpeechShareGuideAutoDismissed(): boolean {
  const key = markKey()
  return key === null || marked.has(key) || readLocalText(key) === '1'
}

export function markSpeechShareGuideAutoDismissed(): void {
  const key = markKey()
  if (key === null || marked.has(key)) return
  marked.add(key)
  writeLocalMark(key, '1')
}
