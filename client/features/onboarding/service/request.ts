/** Calls of the trial. They work without an account and must not sign anybody out, so they go out directly. */
import * as v from 'valibot'
import type { AnswerOf, BodyOf, ServiceCall } from '@shared/service/contract'
import { ONBOARDING_TOKEN_HEADER, type OnboardingSession } from '@shared/service/onboarding'
import { fieldsOf } from '@shared/util/record'
import { sleep } from '@shared/util/time'
import { useAuthStore } from '@/core/account'
import { getCurrentApiBaseUrl } from '@/core/region'
import { getCurrentLocale } from '@/locales'
import { OnboardingTrialError } from './errors'

const DEFAULT_TIMEOUT_MS = 35_000
/** A page that is left fails its requests just before it goes, and the draft must not tell of a failure then. */
const LEAVING_MS = 100

export type SessionCredential = Pick<OnboardingSession, 'id' | 'token'>

export interface RequestOptions<Call> {
  body?: BodyOf<Call>
  session?: SessionCredential
  signal?: AbortSignal
  timeoutMs?: number
}

export function addressOf(call: ServiceCall, session?: SessionCredential): { method: string; url: string } {
  const [method = 'GET', path = ''] = call.route.split(' ')
  const filled = path.replace('{id}', encodeURIComponent(session?.id ?? ''))
  return { method, url: `${getCurrentApiBaseUrl()}/api${filled}` }
}

export function credentialHeaders(session?: SessionCredential): Record<string, string> {
  const { token } = useAuthStore()
  return {
    ...(token && { Authorization: token.startsWith('Bearer ') ? token : `Bearer ${token}` }),
    ...(session && { [ONBOARDING_TOKEN_HEADER]: session.token }),
  }
}

/** Runs `send` under a signal that fires with the caller's, or when the time is up. */
export async function abortable<Result>(
  timeoutMs: number,
  signal: AbortSignal | undefined,
  send: (signal: AbortSignal) => Promise<Result>,
): Promise<Result> {
  const controller = new AbortController()
  const abort = (): void => controller.abort()
  const timer = setTimeout(abort, timeoutMs)
  signal?.addEventListener('abort', abort, { once: true })
  if (signal?.aborted) abort()
  try {
    return await send(controller.signal)
  } finally {
    clearTimeout(timer)
    signal?.removeEventListener('abort', abort)
  }
}

export const abortError = (): DOMException => new DOMException('Aborted', 'AbortError')

/** Waits no longer than until the signal fires. The work itself goes on. */
export function unlessAborted<Answer>(answer: Promise<Answer>, signal?: AbortSignal): Promise<Answer> {
  return new Promise((resolve, reject) => {
    signal?.addEventListener('abort', () => reject(abortError()), { once: true })
    answer.then(resolve, reject)
  })
}

/** The network failed, or the time was up. A refusal is an answer. */
export const isUnanswered = (error: unknown): boolean =>
  error instanceof TypeError || error instanceof DOMException

/** A refusal fails with an `OnboardingTrialError`; a time-out, a cancellation or an unreadable answer doesn't. */
export function onboardingRequest<Call extends ServiceCall>(
  call: Call,
  { body, session, signal, timeoutMs = DEFAULT_TIMEOUT_MS }: RequestOptions<Call> = {},
): Promise<AnswerOf<Call>> {
  const { method, url } = addressOf(call, session)
  return abortable(timeoutMs, signal, async (limited) => {
    const response = await fetch(url, {
      method,
      headers: {
        'Content-Type': 'application/json',
        'Accept-Language': getCurrentLocale(),
        ...credentialHeaders(session),
      },
      body: body === undefined ? undefined : JSON.stringify(body),
      signal: limited,
      cache: 'no-store',
    }).catch(async (error: unknown) => {
      if (!limited.aborted) await sleep(LEAVING_MS)
      throw error
    })
    const { success, code, retryAfterSeconds, data } = fieldsOf(await response.json())
    if (!response.ok || success !== true) {
      throw new OnboardingTrialError(
        code ? String(code) : 'trial_unavailable',
        typeof retryAfterSeconds === 'number' ? retryAfterSeconds : 0,
      )
    }
    const answer = v.safeParse(call.answer, data)
    // The parser's own error would carry the answer, and with it the token, into the log.
    if (!answer.success) throw new Error(`The answer to ${call.route} is malformed`)
    return answer.output as AnswerOf<Call>
  })
}
