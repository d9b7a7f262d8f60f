/** Connects the recording storage to the main window: its channel, the private scheme, and the held quit. */
import { join } from 'node:path'
import { app, type IpcMainInvokeEvent, protocol } from 'electron'
import {
  RECORDING_FLUSH_COMPLETE,
  RECORDING_LOW_SPACE,
  RECORDING_SCHEME,
  RECORDING_STOPPED,
  RECORDING_STORAGE_CHANNEL,
} from '@shared/recordingStorage'
import { isMac, isWindows } from '@shared/systemName'
import { isRecord } from '@shared/util/record'
import { findRecordingHelper } from '../../device/nativeParts'
import { startHelper } from '../../programs/helperProgram'
import type { RecordingService, Shell } from '../../shell'
import { stageOfAppUrl } from '../../stage/appUrl'
import { createRecordingHelper } from '../archive/helper'
import { logFailure, messageOf, RecordingError } from '../errors'
import { RecordingPlaybackGrants } from '../playback/grants'
import { createRecordingStorage, type StorageOptions } from '../storage'
import { createFlush } from './flush'
import { createOperations, type Operations } from './operations'
import { RecordingOwners } from './owners'

/**
 * Thrown outside the try block of answer, so the page sees this text as it is.
 */
const UNAVAILABLE = 'Recording storage unavailable'

/** Causes name paths of this machine, so the page learns only whether the disk is low. */
const failureForPage = (error: unknown): RecordingError =>
  new RecordingError(
    messageOf(error).includes(RECORDING_LOW_SPACE)
      ? RECORDING_LOW_SPACE
      : 'Recording storage operation failed',
  )

/**
 * The first quit is refused and starts the flush, further ones are refused while it runs, and the
 * quit asked for afterwards passes. The flush must always settle without failing: the phase moves
 * on only in its then, and a rejection would leave the app unable to quit.
 */
function holdQuit(flush: () => Promise<void>): void {
  let phase: 'running' | 'flushing' | 'flushed' = 'running'
  app.on('before-quit', (event) => {
    if (phase === 'flushed') return
    event.preventDefault()
    if (phase === 'flushing') return
    phase = 'flushing'
    void flush().then(() => {
      phase = 'flushed'
      // Not at once: the platform would take it for a part of the quit that was just refused.
      setImmediate(() => app.quit())
    })
  })
}

export function createRecordingStorageService(
  { channels, stage, windows }: Shell,
  options: Partial<StorageOptions> = {},
): RecordingService {
  // The given options are spread last and so replace the ones set here, which is how the tests put
  // in their own.
  const storage = createRecordingStorage(join(app.getPath('userData'), 'recordings'), {
    helper: createRecordingHelper(findRecordingHelper, startHelper),
    // Read anew at each call, so the storage follows the address that the app has at that moment.
    environment: () => stageOfAppUrl(stage.appUrl()),
    onStopped(owner, handle, reason) {
      // The main window may have another page by now, to which the handle means nothing.
      const page = windows.main?.webContents
      if (page?.id === owner && !page.isDestroyed()) page.send(RECORDING_STOPPED, handle, reason)
    },
    ...options,
  })
  const grants = new RecordingPlaybackGrants(storage)
  const owners = new RecordingOwners(storage, grants)
  const operations = createOperations(storage, grants, owners)
  const { flushWindow, hearComplete } = createFlush(owners)
  // The name comes from the page. Without the check for own properties, "constructor" would pass
  // as an operation.
  const isOperation = (name: unknown): name is keyof Operations =>
    typeof name === 'string' && Object.hasOwn(operations, name)

  async function answer(event: IpcMainInvokeEvent, name: unknown, ...args: unknown[]): Promise<unknown> {
    const { sender } = event
    const window = windows.main
    if (!window || !(isMac || isWindows)) throw new RecordingError(UNAVAILABLE)
    const [scope] = args
    // Only calls whose first argument is a scope can change the account. Those that carry a
    // handle, such as append and finish, go past this and are held to the session's owner instead.
    if (isRecord(scope) && 'userId' in scope) {
      // Asked after the wait for the old scope: the page may have been closed or have moved to
      // another document meanwhile.
      const isStillCalling = (): boolean => !sender.isDestroyed() && event.senderFrame === sender.mainFrame
      const switching = owners.enterScope(sender.id, storage.scopeKey(scope), isStillCalling)
      // Any other call begins without a pause, so that calls take effect in the order they were made.
      if (switching) await switching
    }
    try {
      if (!isOperation(name)) throw new RecordingError('Unsupported recording operation')
      // Without await, a rejection would leave the function past the catch below, and the page
      // would get the full cause.
      return await operations[name]({ owner: sender.id, window }, ...args)
    } catch (error) {
      // The full cause is logged here before it is cut down for the page. A name that is no
      // operation is left out of the log.
      logFailure(`${isOperation(name) ? name : 'A call'} failed`)(error)
      throw failureForPage(error)
    }
  }

  const mainWindowOnly = { isMainWindowOnly: true, refusal: UNAVAILABLE }
  channels.answer(RECORDING_STORAGE_CHANNEL, answer, mainWindowOnly)
  channels.hear(
    RECORDING_FLUSH_COMPLETE,
    ({ sender }, flushId) => hearComplete(sender.id, flushId),
    mainWindowOnly,
  )
  protocol.handle(RECORDING_SCHEME, (request) => grants.handle(request))
  // The main window is looked up when the user quits. If it is gone by then, flushWindow gives its
  // latest flush, or finishes the sessions of all windows if there was none.
  holdQuit(() => flushWindow(windows.main))

  return {
    // Wrapped because the methods of the class need their this; flushWindow is a plain closure and
    // can be handed on as it is.
    hasOwner: (owner) => owners.hasOwner(owner),
    finishOwner: (owner) => owners.finishOwner(owner),
    flushWindow,
  }
}
