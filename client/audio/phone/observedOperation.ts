/** Audio operations as their callers see them: begun, finished, and followed on phones that can. */
import { realtimeObservation } from '@/core/diagnostics'
import { phoneAudioPort } from './port'
import type { AudioOperationRecord, AudioOperationState } from './types'

/**
 * Yields undefined when the port has no recorder, which is its default answer;
 * finishAudioOperation accepts that undefined, so callers need no check of their own.
 */
export const beginAudioOperation = (
  name: string,
  state: AudioOperationState,
): AudioOperationRecord | undefined => phoneAudioPort.getAudioOperationRecorder()?.begin(name, state)

export const finishAudioOperation = (
  record: AudioOperationRecord | undefined,
  state: AudioOperationState,
  failure?: unknown,
): void => phoneAudioPort.getAudioOperationRecorder()?.finish(record, state, failure)

/** Runs a command of the task, and leaves its outcome in the trail of the realtime observer. */
export async function runObservedAudioOperation<T>(
  name: string,
  readState: () => AudioOperationState,
  body: (record?: AudioOperationRecord) => Promise<T>,
): Promise<T> {
  const cause = name === 'automatic_resume' ? 'automatic' : 'user'
  // Reading the state is a side matter here: a readState that throws gives an empty state and a
  // debug line, so the command still runs and its own result or error reaches the caller.
  const observe = (): AudioOperationState => {
    try {
      return readState()
    } catch (error) {
      console.debug('[AudioDiagnostics] the state could not be read:', error)
      return {}
    }
  }
  realtimeObservation.note(name, 'begin', cause)
  const record = beginAudioOperation(name, observe())
  try {
    const result = await body(record)
    // Only the exact value false counts as a refusal. A body that resolves to undefined, null or 0
    // is noted as command_returned and finished without a failure.
    const isRefused = result === false
    realtimeObservation.note(name, isRefused ? 'returned_false' : 'command_returned', cause)
    finishAudioOperation(record, observe(), isRefused ? { code: 'operation_returned_false' } : undefined)
    return result
  } catch (error) {
    realtimeObservation.note(name, 'rejected', cause)
    // A body may reject with undefined or null. The fallback code keeps such an end from looking
    // like a success, because finish without a failure is how success is told.
    finishAudioOperation(record, observe(), error ?? { code: 'unknown' })
    throw error
  }
}
