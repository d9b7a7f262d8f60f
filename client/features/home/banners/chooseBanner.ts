import type { TaskStatus } from '@/realtime/task'
import type { uplinkHealth } from '@/realtime/line'

export interface BannerState {
  taskStatus: TaskStatus
  /** The person has ended the task, and the service could not be reached to hear of it. */
  isEndUnsent: boolean
  isAutoReconnecting: boolean
  isSignInInDoubt: boolean
  staysPaused: boolean
  /** The dialog that said why the task paused by itself is closed. Nobody may have noticed that nothing goes on. */
  isPauseForgotten: boolean
  /** A start or resume may go on for long before it fails. */
  isAnswerLate: boolean
  uplinkHealth: typeof uplinkHealth.value
}

/** The one thing that the home screen says about the running task, or null. */
export function chooseBanner(state: BannerState) {
  if (state.isEndUnsent) return 'transRecord.endNotSent'
  if (state.isAutoReconnecting) return state.isSignInInDoubt ? null : 'transRecord.reconnectingBanner'
  if (state.staysPaused && state.isPauseForgotten) return 'transRecord.pauseRecording'
  if (state.isAnswerLate) return 'transRecord.noAnswerYet'
  if (state.taskStatus !== 'running' || state.uplinkHealth === 'healthy') return null
  return state.uplinkHealth === 'dropped' ? 'transRecord.uplinkDropped' : 'transRecord.uplinkSlow'
}
