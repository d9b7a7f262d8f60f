/** What every part of a live task needs: its state, whose it is, its clock, and how it speaks to the person. */
import { useAudioStreamStore } from '@/audio'
import { useUserConfigStore } from '@/core/deviceSettings'
import { isUiForeground } from '@/core/platform'
import { steadyTimers as timers } from '@/core/timers'
import { taskNotifications } from '../notices/noticeToast'
import { createTaskAccount } from './account'
import { createTaskClock } from './clock'
import { createTaskDialogs, createTaskNotices } from './feedback'
import { phoneTaskAudioPort } from './phonePort'
import { createTaskState } from './status'

export function createTaskSession() {
  const task = createTaskState()
  const account = createTaskAccount()
  return {
    task,
    account,
    workspace: account.workspace,
    timers,
    userConfig: useUserConfigStore(),
    audio: useAudioStreamStore(),
    dialogs: createTaskDialogs(),
    notices: createTaskNotices(taskNotifications),
    clock: createTaskClock({
      taskStatus: task.taskStatus,
      timers,
      sampler: phoneTaskAudioPort.createClockSampler(),
      isForeground: isUiForeground,
    }),
  }
}

export type TaskSession = ReturnType<typeof createTaskSession>
