/** What the failures of a call mean to the people in it. */
import { CallLinkBusinessCode } from '@shared/service/call'
import { describeFailure } from '@/core/http'
import type { MessageKey } from '@/locales'

const MESSAGES: Readonly<Record<number, MessageKey>> = {
  [CallLinkBusinessCode.NOT_FOUND]: 'callLink.errorNotFound',
  [CallLinkBusinessCode.ENDED]: 'callLink.errorEnded',
  [CallLinkBusinessCode.SEAT_TAKEN]: 'callLink.errorSeatTaken',
  [CallLinkBusinessCode.ACTIVE_EXISTS]: 'callLink.errorActiveExists',
  [CallLinkBusinessCode.DISABLED]: 'callLink.errorDisabled',
}

/** A missing device counts as a refusal: the advice to the user is the same. */
const REFUSALS: readonly unknown[] = ['NotAllowedError', 'SecurityError', 'NotFoundError']

/** Absent when the service has not answered. */
export const businessCodeOf = (error: unknown): number | undefined => describeFailure(error).businessCode

export const callLinkErrorKey = (error: unknown): MessageKey =>
  MESSAGES[businessCodeOf(error) ?? 0] ?? 'callLink.errorGeneric'

export const isCallGone = (code: number | undefined): boolean =>
  code === CallLinkBusinessCode.ENDED || code === CallLinkBusinessCode.NOT_FOUND

export function isMicrophonePermissionError(error: unknown): boolean {
  const { code, name }: { code?: unknown; name?: unknown } = Object(error)
  return code === 'permission_denied' || REFUSALS.includes(name)
}

export const microphoneErrorKey = (error: unknown): MessageKey =>
  isMicrophonePermissionError(error) ? 'callLink.micDenied' : 'callLink.errorGeneric'

/** Logs the kind of a failure alone: a failed request holds its body, and so a guest's secret. */
export function logFailure(what: string, error: unknown): void {
  const { name }: { name?: unknown } = Object(error)
  console.warn(`[CallLink] ${what}:`, businessCodeOf(error) ?? name)
}
