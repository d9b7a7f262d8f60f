import { fieldsOf } from '@shared/util/record'
import { isIosApp } from '@/core/platform'

const PREFIX = '[RecordingStorage]'
const SAFE_CODE = /^recording:[\w:-]{1,240}$/

export const NO_DIAGNOSTIC = 'recording:diagnostic_unavailable'

/** Any other text of the plugin may hold a path or a title. */
const safeCode = (code: unknown): string =>
  typeof code === 'string' && SAFE_CODE.test(code) ? code : NO_DIAGNOSTIC

export function logPhoneFailure(operation: string, code: unknown): void {
  if (isIosApp()) console.warn(PREFIX, operation, safeCode(code))
}

/** The course of a capture, for whoever has the debug output on. */
export function logLifecycle(operation: string, code: unknown): void {
  if (isIosApp()) console.debug(PREFIX, operation, safeCode(code))
}

/** For a step whose failure changes nothing for the user. */
export const warnOnly =
  (step: string) =>
  (error: unknown): void =>
    console.warn(`${PREFIX} ${step} failed:`, error)

export const errorCode = (error: unknown): unknown => fieldsOf(error).code

/** The shells wrap their reasons in sentences of their own, so a reason is looked for inside the text. */
export const errorMentions = (error: unknown, reason: string): boolean =>
  String(fieldsOf(error).message ?? error).includes(reason)
