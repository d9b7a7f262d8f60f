/** What the service's answers about a share mean. */
import { ShareErrorCode, type SpeechShareStatus } from '@shared/service/share'
import { parseUrl } from '@shared/util/url'
import { describeFailure } from '@/core/http'
import { AUTO_LANGUAGE, parseLangPair } from '@/realtime/catalogue'
import { isAllowedSpeechShareOwnerApi, isAllowlistedOwnerEndpoint } from '@/realtime/launch'

const hasCode = (error: unknown, ...codes: number[]): boolean =>
  codes.includes(Number(describeFailure(error).businessCode))

/** The code names no share that can be watched. */
export const isSpeechShareInvalidError = (error: unknown): boolean =>
  hasCode(error, ShareErrorCode.NOT_FOUND, ShareErrorCode.INVALID)

export const isSpeechShareJoinRefusedError = (error: unknown): boolean =>
  hasCode(error, ShareErrorCode.JOIN_REFUSED)

/** For viewers. The presenter's share lasts until it is `closed`. */
export const isShareEnded = (status: SpeechShareStatus | undefined): boolean =>
  status === 'finalizing' || status === 'closed'

/** Both bases get the user's token: one host of the service, and encrypted unless it is this machine. */
export const isTrustedOwner = (apiBase: string, wsBase: string): boolean =>
  isAllowlistedOwnerEndpoint(apiBase, wsBase) &&
  isAllowedSpeechShareOwnerApi(apiBase) &&
  /^wss?:$/.test(parseUrl(wsBase)?.protocol ?? '') &&
  isAllowedSpeechShareOwnerApi(wsBase.replace(/^ws/i, 'http'))

/** The one language that is spoken, else `auto`; and the audience's languages in their order. */
export function languagesOfPairs(langPairs: readonly string[]): { source: string; targets: string[] } {
  const pairs = langPairs.map((pair) => parseLangPair(pair)).filter((pair) => pair !== null)
  const [source, ...others] = new Set(pairs.map(([spoken]) => spoken))
  return {
    source: source && others.length === 0 ? source : AUTO_LANGUAGE,
    targets: [...new Set(pairs.map(([, target]) => target))],
  }
}
