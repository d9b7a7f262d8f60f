/** The record of one's own meeting or call, for as long as that runs in any window of this browser. */
import { holdMarkOf, isMarkHeld } from '@/core/windowMarks'
import { usePhoneModeStore } from '@/features/call'
import { useTransRecordStore } from '@/realtime/task'

const markOf = (taskId: number): string => `rovuze-running-record-${taskId}`

/** That of this window. */
function runningRecord(): number | null {
  const [task, call] = [useTransRecordStore(), usePhoneModeStore()]
  if (task.taskStatus !== 'idle') return Number(task.currentTaskId) || null
  return call.isBusy ? (call.host?.runtime.taskId ?? null) : null
}

export function announceRunningRecord(): void {
  holdMarkOf(() => {
    const taskId = runningRecord()
    return taskId === null ? null : markOf(taskId)
  })
}

/** Asks this window by itself, since some phone shells have no marks. */
export const isRecordRunning = async (taskId: number): Promise<boolean> =>
  runningRecord() === taskId || isMarkHeld(markOf(taskId))
