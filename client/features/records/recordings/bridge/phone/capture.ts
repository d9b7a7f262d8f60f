/** Beginning and finishing a recording that the phone makes itself. */
import type { RecordingScope } from '@shared/desktop/recordings'
import type { LibraryAction, RecordingPlugin } from '@shared/phoneRecordings'
import { errorCode, logLifecycle, logPhoneFailure } from '../log'
import type { RecordingStorageBridge } from '../types'
import { LISTENER_TIMEOUT, type Listeners } from './listeners'
import { bounded, PluginTimeout } from './timeLimit'

/**
 * One budget for the whole begin, covering both the wait for the listener and the plugin call.
 */
const BEGIN_TIMEOUT_MS = 5000
const FINISH_TIMEOUT_MS = 3500
/**
 * Added to the first limit, a finish that gets no answer fails after about 5000 ms.
 */
const FINISH_RETRY_TIMEOUT_MS = 1500
const CAPTURE_ERROR_TIMEOUT_MS = 5000
const BEGIN_TIMEOUT = 'recording_begin_timeout'
const FINISH_TIMEOUT = 'recording_finish_timeout'

export type Execute = <T>(scope: RecordingScope, action: LibraryAction) => Promise<T>
type PhoneCapture = Pick<RecordingStorageBridge, 'begin' | 'finish' | 'newCaptureOperation' | 'captureError'>

/**
 * Returning `never` lets this stand in a `catch` without changing the type of the promise.
 */
function logFinishFailure(error: unknown): never {
  logLifecycle('finish', errorCode(error))
  throw error
}

export function createBasicCapture(
  plugin: RecordingPlugin,
  listeners: Listeners,
  execute: Execute,
): PhoneCapture {
  return {
    async begin(scope, taskId, metadata) {
      try {
        // Waits for every registered listener without a time limit, and a single failed
        // registration stops the begin.
        await listeners.registered()
      } catch (error) {
        // A fixed code in the form the log lets through; other text would be replaced by the
        // general diagnostic.
        logPhoneFailure('begin', 'recording:client:listener_registration_failed')
        throw error
      }
      return execute(scope, { action: 'begin', taskId, metadata })
    },
    finish: (handle) => plugin.finish({ handle }).catch(logFinishFailure),
  }
}

export function createOperationsCapture(
  plugin: RecordingPlugin,
  listeners: Listeners,
  execute: Execute,
): PhoneCapture {
  // Operation ids whose begin is still under way. `finish` withdraws a begin by removing its id.
  const pending = new Set<string>()

  return {
    newCaptureOperation: () => crypto.randomUUID(),

    async begin(scope, taskId, metadata) {
      const { operationId } = metadata
      if (!operationId) throw new Error('recording_invalid_operation')
      pending.add(operationId)
      const deadline = Date.now() + BEGIN_TIMEOUT_MS
      try {
        await bounded(BEGIN_TIMEOUT_MS, listeners.registered('stopped'), LISTENER_TIMEOUT)
        // Finished while waiting: null tells the caller that nothing was begun, and the plugin is
        // never asked.
        if (!pending.has(operationId)) return null
        // If the listener took 1200 ms, 3800 ms are left. The upper bound matters when the clock
        // is set back meanwhile, which would make the remainder too long.
        const leftMs = Math.min(BEGIN_TIMEOUT_MS, deadline - Date.now())
        if (leftMs <= 0) throw new PluginTimeout(BEGIN_TIMEOUT)
        const begun = execute<string | null>(scope, { action: 'begin', taskId, metadata })
        return await bounded(leftMs, begun, BEGIN_TIMEOUT)
      } finally {
        pending.delete(operationId)
      }
    },

    finish(handle) {
      // The handle is the operation id here, so this also reaches a begin that has not yet called
      // the plugin.
      pending.delete(handle)
      const ask = (limitMs: number) => bounded(limitMs, plugin.finish({ handle }), FINISH_TIMEOUT)
      return ask(FINISH_TIMEOUT_MS)
        .catch((error: unknown) => {
          // A time-out leaves open whether the plugin heard, so it is asked once more. A refusal
          // is an answer and goes straight to the caller.
          if (error instanceof PluginTimeout) return ask(FINISH_RETRY_TIMEOUT_MS)
          throw error
        })
        .catch(logFinishFailure)
    },

    async captureError(handle) {
      const asked = plugin.getCaptureError({ handle })
      return (await bounded(CAPTURE_ERROR_TIMEOUT_MS, asked, 'recording_state_timeout')).value
    },
  }
}
