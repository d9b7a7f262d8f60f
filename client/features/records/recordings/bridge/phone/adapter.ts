/** The phone shell's plugin behind the interface that the client knows from the desktop. */
import type { RecordingListStatus, RecordingScope } from '@shared/desktop/recordings'
import type { LibraryAction, RecordingPlugin } from '@shared/phoneRecordings'
import { errorCode, logPhoneFailure } from '../log'
import { isSameScope } from '../scope'
import type { RecordingStorageBridge } from '../types'
import { createBasicCapture, createOperationsCapture } from './capture'
import { createListeners } from './listeners'
import { createPhonePlayback } from './playback'

/**
 * Everything that has to outlive a single bridge: the registered listeners, the pending begins and
 * the playback state. Both kinds of capture share the same listeners, because a begin waits for
 * registrations made through any bridge.
 */
function connect(plugin: RecordingPlugin) {
  const listeners = createListeners(plugin)

  // Sends one library action and unwraps its `value`. The result type is the caller's claim and
  // isn't checked here. A failure is logged by its code and thrown on unchanged.
  async function execute<T>(scope: RecordingScope, action: LibraryAction): Promise<T> {
    try {
      return (await plugin.execute({ ...action, scope })).value as T
    } catch (error) {
      logPhoneFailure(action.action, errorCode(error))
      throw error
    }
  }

  return {
    listeners,
    execute,
    basicCapture: createBasicCapture(plugin, listeners, execute),
    operationsCapture: createOperationsCapture(plugin, listeners, execute),
    playbackFor: createPhonePlayback(plugin, listeners),
  }
}

/** A bridge is made for every question, but the order of calls must hold across all of them. */
const connections = new WeakMap<RecordingPlugin, ReturnType<typeof connect>>()

/**
 * Returns a rejected promise instead of throwing, so callers handle it like any other failed call.
 */
const refuseFolders = () => Promise.reject(new Error('Recording folder access is unavailable'))

export function mobileRecordingStorageBridge(
  plugin: RecordingPlugin,
  { operations, reviewedDelete }: { operations: boolean; reviewedDelete: boolean },
): RecordingStorageBridge {
  // The first bridge of a plugin connects and later ones find that connection. A new connection
  // each time would let a `finish` miss the begin it should withdraw.
  const connection = connections.get(plugin) ?? connect(plugin)
  connections.set(plugin, connection)
  const { listeners, execute } = connection
  const listWithStatus = (scope: RecordingScope, retryInvalid = false) =>
    execute<RecordingListStatus>(scope, { action: 'listWithStatus', retryInvalid })

  // `operations` picks the capture and playback variants together. With the basic capture,
  // `newCaptureOperation` and `captureError` are absent, so callers have to check for them.
  return {
    nativeCapture: true,
    supportsFolders: false,
    ...(operations ? connection.operationsCapture : connection.basicCapture),
    ...connection.playbackFor(operations),

    // With operations the rows come out of the status answer and the count of invalid index files
    // is dropped. Without them the plain `list` action is used.
    list: async (scope) =>
      operations ? (await listWithStatus(scope)).rows : execute(scope, { action: 'list' }),
    listWithStatus: operations ? listWithStatus : undefined,
    deleteReviewed: reviewedDelete
      ? (scope, id, pcmBytes) => execute(scope, { action: 'deleteReviewed', id, pcmBytes })
      : undefined,
    delete: (scope, ids) => execute(scope, { action: 'delete', ids }),
    clear: (scope) => execute(scope, { action: 'clear' }),
    peaks: (scope, id) => execute(scope, { action: 'peaks', id }),
    updateTitle: (scope, id, title, final) => execute(scope, { action: 'updateTitle', id, title, final }),
    taskEnded: (scope, taskId) => execute(scope, { action: 'taskEnded', taskId }),
    info: (scope) => execute(scope, { action: 'info' }),
    setAutoSave: (scope, enabled) => execute(scope, { action: 'setAutoSave', enabled }),
    // This call, `exportFile` and `shareFile` go straight to the plugin, so their failures are not
    // logged by `execute`.
    takeStartNotice: async (handle) => (await plugin.takeStartNotice({ handle })).value,
    export: async (scope, id) => (await plugin.exportFile({ scope, id })).value,
    shareFile: (scope, id) => plugin.shareFile({ scope, id }),

    onStopped: (callback) => listeners.subscribe('stopped', ({ handle, reason }) => callback(handle, reason)),
    onDeleteProgress: (scope, callback) =>
      listeners.subscribe('deleteProgress', (progress) => {
        // The subscription is per event, not per scope, so progress that belongs to another scope
        // is dropped here.
        if (isSameScope(progress.scope, scope)) callback(progress.result)
      }),
    // The callback is never called: the client passes no audio to the phone, so it has nothing to
    // flush.
    onFlushRequested: () => () => {},

    reveal: refuseFolders,
    openFolder: refuseFolders,
    playUrl: refuseFolders,
    append: () => Promise.reject(new Error('The phone records by itself')),
  }
}
