import { text, type Fields } from '../http'
import type { World } from '../world'
import type { Connection } from './connection'
import { taskOn } from './task'

/** A bare text is a notice for the user, or one of the types below without further fields. */
export type Notice =
  | string
  | (Fields & {
      type: string
      /** When the service closes the connection that it wants to be rid of. Not told to the client. */
      closeAfterMs?: number
    })

const RESTARTING = 1012
const SOFT_DRAIN_SECONDS = 300
/** How long a client may take to go where it was sent. */
const GRACE_MS = 5000

/** Tells a client what the service is about to do, and does it. */
export function announce(world: World, connection: Connection, notice: Notice): void {
  const { closeAfterMs, ...told } = typeof notice === 'string' ? { type: notice } : notice
  connection.post({ action: 'system_notification', data: typeof notice === 'string' ? notice : told })
  const closeAfter = (usualMs: number): void =>
    connection.later(Number(closeAfterMs ?? usualMs), () => connection.close(RESTARTING, told.type))

  const { type, maxWaitSeconds, fromModel, toModel }: Fields = told
  const task = taskOn.get(connection)
  if (type === 'server_draining_soft') closeAfter(Number(maxWaitSeconds ?? SOFT_DRAIN_SECONDS) * 1000)
  if (type === 'server_draining') closeAfter(GRACE_MS)
  if (type === 'model_fallback_reconnect') {
    const lost = text(fromModel) || task?.model
    if (lost) world.settings.replacedModels[lost] = text(toModel)
    closeAfter(GRACE_MS)
  }
  if (type === 'oversized_credit_delta_restart') {
    task?.end()
    closeAfter(GRACE_MS)
  }
  // The recogniser behind the task starts anew; nobody but the sentence that is being said notices.
  if (type === 'silent_restart') task?.flush()
}
