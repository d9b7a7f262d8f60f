/** What the person can do with a task, and how a lost connection is replaced by itself. */
import { createTaskObserver, observeOperations } from '../diagnostics/observedOperations'
import { createTaskDiagnostics } from '../diagnostics/taskDiagnostics'
import type { TaskParts } from '../parts'
import { createReconnectController } from '../recovery/reconnect'
import { createPause } from './pause'
import { createResume, createResumeAnswer } from './resume'
import { createStart } from './start'
import { createStop } from './stop'

export function createTaskOperations(parts: TaskParts) {
  const { session, connection } = parts
  const { task, audio } = session
  const diagnostics = createTaskDiagnostics(parts)
  const observer = createTaskObserver(task, audio, connection.socket, diagnostics)

  const { startTransTask, isStartPending, handleStartResponse } = createStart(parts, observer)
  const resume = createResume(parts, observer)
  const reconnection = createReconnectController(parts, resume)
  const { pauseTransTask, ...pause } = createPause(parts, reconnection.cancelAutoReconnect)
  const { stopTransTask, ...stop } = createStop(parts, observer, reconnection.cancelAutoReconnect)

  const unobserved = {
    startTransTask,
    pauseTransTask,
    stopTransTask,
    resumeTransTask(...how: Parameters<typeof resume>): Promise<boolean> {
      // While the task is being ended, a resume is refused and takes nothing back.
      if (task.taskStatus.value === 'paused') stop.unsentEnds.withdraw(task.currentTaskId.value)
      if (!task.isReconnecting()) return resume(...how)
      // It comes back by itself, and now sooner.
      reconnection.tryNow()
      return Promise.resolve(true)
    },
  }
  return {
    ...observeOperations(task, audio, diagnostics, unobserved),
    ...pause,
    ...stop,
    unobserved,
    isStartPending,
    reconnection,
    handleStartResponse,
    handleResumeResponse: createResumeAnswer(parts, reconnection),
    observeStatus: diagnostics.statusChanged,
  }
}

export type TaskOperations = ReturnType<typeof createTaskOperations>
