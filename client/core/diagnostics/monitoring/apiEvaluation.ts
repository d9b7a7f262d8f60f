/** Whether a personalization read went well; every other request is judged by the SDK itself. */
import { fieldsOf } from '@shared/util/record'
import { parseUrl } from '@shared/util/url'
import type { DiagnosticFields } from '../types'

const JUDGED_PATHS = ['/api/user/personalization', '/user/personalization']

export interface ApiVerdict {
  success: 0 | 1 | -1
  properties?: { personalization_business_success: 0 | 1 }
}

function isJudged(request: { url?: unknown; method?: unknown }): boolean {
  const base = typeof location === 'undefined' ? 'http://localhost' : location.href
  const address = String(request.url ?? '')
  if (String(request.method ?? 'GET').toUpperCase() !== 'GET') return false
  return JUDGED_PATHS.includes(parseUrl(address, base)?.pathname ?? '')
}

/** The body of a `fetch` answer or of a finished `XMLHttpRequest`, read without taking it from its owner. */
async function readBody(response: DiagnosticFields): Promise<unknown> {
  const body = response instanceof Response ? await response.clone().text() : response.response
  return typeof body === 'string' ? JSON.parse(body) : body
}

export async function evaluateApi(
  request: { url?: unknown; method?: unknown },
  response?: unknown,
  error?: unknown,
): Promise<ApiVerdict | undefined> {
  if (!isJudged(request)) return undefined
  const answer = fieldsOf(response)
  const status = Number(answer.status ?? 0)
  if (error || status < 200 || status > 299) return { success: 0 }
  try {
    const { success } = fieldsOf(await readBody(answer))
    if (typeof success !== 'boolean') return { success: -1 }
    const verdict = success ? 1 : 0
    return { success: verdict, properties: { personalization_business_success: verdict } }
  } catch {
    // A body that does not parse says nothing about success.
    return { success: -1 }
  }
}
