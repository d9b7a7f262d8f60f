import * as v from 'valibot'
import { summaryError, SummaryRefusal } from '@shared/service/summary'
import { type MessageKey, t } from '@/locales'

const AI_SUMMARY_ERROR_KEYS = new Map<string | undefined, MessageKey>([
  [SummaryRefusal.TOO_SHORT, 'aiSummary.errors.inputTooShort'],
  [SummaryRefusal.INAPPROPRIATE, 'aiSummary.errors.contentInappropriate'],
])

/** What the user reads about an error of the summary socket, which comes as a text or as a whole message. */
export function resolveAiSummaryErrorText(error: unknown): string {
  if (typeof error === 'string') return error
  const { reasonCode, data, msg, message } = v.parse(summaryError, error)
  const key = AI_SUMMARY_ERROR_KEYS.get(reasonCode || data?.code)
  return key ? t(key, data?.params) : msg || message || t('aiSummary.errorOccurred')
}
