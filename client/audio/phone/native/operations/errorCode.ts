import { fieldsOf } from '@shared/util/record'
import { REPORTABLE_AUDIO_ERROR_CODES } from './vocabulary'

/** The one word by which a report may name a failure. */
export function describeAudioOperationError(error: unknown): string {
  const { name, code, cause, message } = fieldsOf(error)
  if (name === 'IosAppAudioBroadcastCancelledError') return 'user_cancelled'
  const known = [code, fieldsOf(cause).code, message].find(
    (text) => typeof text === 'string' && REPORTABLE_AUDIO_ERROR_CODES.includes(text),
  )
  return typeof known === 'string' ? known : 'other'
}
