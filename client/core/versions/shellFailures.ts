/** Why the shell's updater failed, in words that monitoring can count. */
import type { ShellUpdateStatus } from '@shared/desktop/updates'

export const INVALID_SIGNATURE = 'invalid_signature'

/** A package that fails for one of these reasons will fail again, however often it is downloaded. */
const BLOCKING_REASONS: readonly string[] = [
  INVALID_SIGNATURE,
  'ERR_CHECKSUM_MISMATCH',
  'checksum_mismatch',
  'download_size_mismatch',
]

export const isBlockingReason = (reason: string): boolean => BLOCKING_REASONS.includes(reason)

const SIGNATURE_CODE = 'ERR_UPDATER_INVALID_SIGNATURE'
/**
 * Both texts are searched for inside messages, while a code field has to equal SIGNATURE_CODE once
 * trimmed.
 */
const SIGNATURE_TEXTS = [SIGNATURE_CODE, 'is not signed by the application owner']

/**
 * Anchored at both ends, so the code must be the whole text apart from net:: and a number in
 * brackets. 'err_timed_out (-7)' fits; a sentence that mentions the code does not.
 */
const NETWORK_CODE = /^(?:net::)?(ERR_[A-Z0-9_]{2,64})(?:\s*\(-?\d+\))?$/i
const HTTP_STATUS = /(?:\bHTTP(?:[_ ]ERROR)?|\bstatus(?: code)?)[\s:=_#-]*([1-5]\d\d)\b/i

/**
 * The first row that fits wins, so the order matters for a text that fits two.
 */
const KNOWN_TEXTS: readonly (readonly [text: RegExp, code: string])[] = [
  [/request timed out/i, 'request_timeout'],
  [/request (has been )?aborted/i, 'request_aborted'],
  [/too many redirects/i, 'too_many_redirects'],
  [/checksum mismatch/i, 'checksum_mismatch'],
  [/could not get code signature/i, 'code_signature_unavailable'],
  [
    /cannot parse update info|unable to parse channel data|invalid update info|no files provided|doesn't contain.*checksum|zip file not provided/is,
    'invalid_update_info',
  ],
  [/maximum allowed size/i, 'download_too_large'],
  [/received data length|size mismatch/i, 'download_size_mismatch'],
]

/**
 * Tries the network code, then an HTTP status, then the known phrases, and gives null when none
 * fits.
 */
export function classifyUpdateErrorMessage(message: string | null | undefined): string | null {
  const text = message?.trim() ?? ''
  const networkCode = NETWORK_CODE.exec(text)?.[1]
  if (networkCode) return networkCode.toUpperCase()
  const status = HTTP_STATUS.exec(text)?.[1]
  if (status) return `HTTP_ERROR_${status}`
  return KNOWN_TEXTS.find(([known]) => known.test(text))?.[1] ?? null
}

export interface ShellFailure {
  code?: string | null
  message?: string | null
  status: Pick<ShellUpdateStatus, 'errorCode' | 'errorMessage'> | null
}

export function classifyShellUpdateFailure({ code, message, status }: ShellFailure): string {
  // Missing codes become '' like blank ones, and the search below passes over both.
  const codes = [code, status?.errorCode].map((text) => text?.trim() ?? '')
  const messages = [message, status?.errorMessage].map((text) => text ?? '')
  // A signature failure in either message or code outranks every other reason, because callers
  // then send people to the download page.
  const isUnsigned = messages.some((text) => SIGNATURE_TEXTS.some((part) => text.includes(part)))
  if (isUnsigned || codes.includes(SIGNATURE_CODE)) return INVALID_SIGNATURE

  // 'start_failed' says no more than that the call failed, so any other code or readable message
  // is preferred to it.
  const named = codes.find((text) => text !== '' && text !== 'start_failed')
  return named ?? messages.map(classifyUpdateErrorMessage).find((text) => text !== null) ?? 'start_failed'
}
