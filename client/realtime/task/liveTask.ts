/** The live task: its parts, what can be done with it, and what it does by itself. */
import { onScopeDispose } from 'vue'
import { refreshRealtimeCatalog } from '../catalogue/snapshot'
import { WsAction } from '@shared/service/socketActions'
import { refreshProductTtsCatalog } from '../speech/productCatalog'
import { fetchTtsProviderAvailability } from '../speech/providerAvailability'
import { followCapture } from './changes/captureLost'
import { followStatus } from './changes/statusChange'
import { followUser } from './changes/userChange'
import { createTaskOperations } from './operations/operations'
import { createServerErrors } from './operations/serverErrors'
import { createTaskParts, type TaskParts } from './parts'
import { speechPort } from './ports'
import { createResumableSpeechShareCheck } from './presentation/leftOpen'
import { keepToOneWindow } from './presentation/oneWindow'
import { createConnectionLost } from './recovery/connectionLost'
import { followNetwork } from './recovery/networkChange'
import { createSystemNotificationHandler } from './recovery/systemNotifications'

/** What can be chosen and spoken. What fails keeps its built-in answer. */
async function loadCatalogues({ choice, speech }: TaskParts): Promise<void> {
  // Waits for all four and never rejects, so one catalogue that fails neither stops the others nor
  // skips the two steps below.
  await Promise.allSettled([
    refreshRealtimeCatalog(),
    speechPort.refreshSpeechShareTtsCatalog(true),
    refreshProductTtsCatalog(true),
    fetchTtsProviderAvailability(true),
  ])
  // Has to follow the loading: before that, the selection would be compared with the built-in
  // catalogue.
  choice.selection.reconcileSelectionWithCatalog()
  speech.players.checkLanguageSupport()
}

/** Has to be called where watchers may live: in a store's set-up. */
export function createLiveTask() {
  // The order matters from here on: the operations are built on the parts, and the handlers below
  // on both.
  const parts = createTaskParts()
  const operations = createTaskOperations(parts)
  const { connection, results } = parts
  const { reconnection, unobserved, wsStop } = operations

  const { handleClose, unlessUnasked } = createConnectionLost(parts, reconnection)
  // The handlers of the results are spread in first, so an entry below wins if both name the same
  // action.
  connection.listen({
    onClosed: handleClose,
    handlers: {
      ...results.handlers,
      // The promise is dropped on purpose: a message handler returns at once, and the start goes
      // on by itself.
      [WsAction.START_RESPONSE]: (data) => void operations.handleStartResponse(data),
      [WsAction.RESUME_RESPONSE]: (data) => void operations.handleResumeResponse(data),
      [WsAction.PAUSE_RESPONSE]: unlessUnasked(operations.handlePauseResponse),
      [WsAction.STOP_RESPONSE]: unlessUnasked(operations.handleStopResponse),
      [WsAction.ERROR]: createServerErrors(parts, reconnection, wsStop),
      [WsAction.SYSTEM_NOTIFICATION]: createSystemNotificationHandler(
        parts,
        reconnection,
        unobserved.startTransTask,
      ),
    },
  })

  // Made before the user is followed, because a change of user needs its cancel function.
  const leftOpen = createResumableSpeechShareCheck(parts, operations)
  followStatus(parts, operations)
  followUser(parts, operations, leftOpen.cancel)
  followNetwork(parts)
  followCapture(parts, operations)
  keepToOneWindow(parts)
  // Not awaited, so that the store's set-up stays synchronous; until the answers come, the
  // built-in ones apply.
  void loadCatalogues(parts)
  // Ties the socket to the scope that called this function: when that scope ends, the socket is
  // cleaned up with it.
  onScopeDispose(connection.socket.cleanup)

  return { ...parts, operations, leftOpen }
}
