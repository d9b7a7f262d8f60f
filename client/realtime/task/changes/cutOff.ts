/**
 * A task that ends without its person: the sign-in is gone, or the page. Only a presentation can be taken up again.
 * Any other task is over, and the service hears of it once its owner is back: until then the record counts as one of
 * a meeting that goes on.
 */
import { onScopeDispose } from 'vue'
import type { TaskOperations } from '../operations/operations'
import type { TaskParts } from '../parts'
import { phoneTaskAudioPort as phone } from '../phonePort'
import type { TaskId } from '../types'

type UnsentEnds = Pick<TaskOperations, 'unsentEnds'>

/** Answers whose end is kept by that. */
export function keepCutOffEnd(
  { session, choice }: TaskParts,
  { unsentEnds }: UnsentEnds,
  identity: string | null,
  isPageClosed = false,
): TaskId | null {
  const id = session.task.currentTaskId.value
  if (id === null || choice.selection.speechShareModeEnabled.value || unsentEnds.has(id)) return null
  const accountId = session.workspace.accountId()
  unsentEnds.keep({ id, accountId, identity, endedAt: Date.now(), isPageClosed })
  return id
}

/** The page is closed, or loaded anew. */
export function followPage(parts: TaskParts, operations: UnsentEnds): void {
  const { task, account } = parts.session
  let leftTask: TaskId | null = null
  function leave(): void {
    // The phone itself carries that one on.
    leftTask = phone.isActive() ? null : keepCutOffEnd(parts, operations, account.identity(), true)
  }
  /** The browser had only put the page aside. An end that the person had asked for before still holds. */
  function comeBack(): void {
    if (task.currentTaskId.value === leftTask) operations.unsentEnds.withdraw(leftTask)
  }
  window.addEventListener('pagehide', leave)
  window.addEventListener('pageshow', comeBack)
  onScopeDispose(() => {
    window.removeEventListener('pagehide', leave)
    window.removeEventListener('pageshow', comeBack)
  })
}
