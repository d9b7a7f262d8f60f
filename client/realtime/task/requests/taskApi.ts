/** The calls about its own record that a task makes over HTTP. */
import { getTask, stopTask } from '@shared/service/task'
import { callService, type ServiceCallOptions } from '@/core/http'
import type { StopTaskOptions, TaskId } from '../types'

export const taskApi = {
  stopTask: (
    taskId: TaskId,
    options?: StopTaskOptions,
    how?: Pick<ServiceCallOptions, 'showError' | 'accountContextSnapshot'>,
  ): Promise<unknown> => callService(stopTask, { path: { id: taskId }, body: options }, how),
  getTask: (taskId: TaskId) => callService(getTask, { path: { id: taskId } }),
}
