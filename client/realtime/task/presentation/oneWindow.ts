/**
 * Of all windows of a browser one has a presentation, paused or not. Those that ask what becomes of one that was left
 * open share its mark until one of them takes it.
 */
import { holdMark, holdMarkOf, ifTaken, isMarkTaken } from '@/core/windowMarks'
import type { TaskParts } from '../parts'
import type { TaskId } from '../types'

const markOf = (taskId: TaskId): string => `rovuze-presentation-${taskId}`

export const isOpenInWindow = (taskId: TaskId): Promise<boolean> => isMarkTaken(markOf(taskId))

/** Returns what stops the watching. */
export const onceTaken = (taskId: TaskId, onTaken: () => void): (() => void) =>
  holdMark(markOf(taskId), { mode: 'shared' }, ifTaken(onTaken))

export function keepToOneWindow({ session, choice, connection, ending }: TaskParts): void {
  const { task, notices } = session

  /** It goes on there, so nothing here may pause or end it any more. */
  function leaveToOther(): void {
    ending.endTask()
    connection.close('taken_by_another_window')
    notices.end(notices.text('speechShare.hostOpenElsewhere'))
  }

  holdMarkOf(
    () => {
      const isOpen = choice.selection.speechShareModeEnabled.value && task.taskStatus.value !== 'idle'
      return isOpen && task.currentTaskId.value !== null ? markOf(task.currentTaskId.value) : null
    },
    { steal: true },
    ifTaken(leaveToOther),
  )
}
