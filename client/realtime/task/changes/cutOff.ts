/**
 * A task that ends without its person: the sign-in is gone, or the page. Only a presentation can be taken up again.
 * Any other task is over, and the service hears of it once its owner is back: until then the record counts as one of
 * a meeting that goes on.
 */
import { onScopeDispose } from 'vue'
import type { TaskOperations } from '../operations/operations'
import type { TaskParts } from '../parts'
import { phoneTaskAudioPort as phone } from '../phonePort'

type UnsentEnds = Pick<TaskOperations, 'unsentEnd'>

export function keepCutOffEnd(
  { session, choice }: TaskParts,
  { unsentEnd }: UnsentEnds,
  identity: string | null,
  isUntold = false,
): void {
  const id = session.task.currentTaskId.value
  if (id === null || choice.selection.speechShareModeEnabled.value || unsentEnd.isOf(id)) return
  unsentEnd.prepare({ id, accountId: session.workspace.accountId(), identity, isUntold })
}

/** The page is closed, or loaded anew. */
export function followPage(parts: TaskParts, operations: UnsentEnds): void {
  const { task, account } = parts.session
  function leave(): void {
    // The phone itself carries that one on.
    if (!phone.isActive()) keepCutOffEnd(parts, operations, account.identity(), true)
  }
  /** The browser had only put the page aside. */
  const comeBack = ({ persisted }: PageTransitionEvent): void => {
    if (persisted && task.taskStatus.value !== 'stopping')
      operations.unsentEnd.withdraw(task.currentTaskId.value)
  }
  window.addEventListener('pagehide', leave)
  window.addEventListener('pageshow', comeBack)
  onScopeDispose(() => {
    window.removeEventListener('pagehide', leave)
    window.removeEventListener('pageshow', comeBack)
  })
}
