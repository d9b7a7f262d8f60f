/*
 * Offers one shared, reactive task store whose actions are mocks. Tests set its state directly or
 * through `moveTo`, and call `resetTask` to get back to the state it had on loading.
 */
import { vi } from 'vitest'
import { reactive } from 'vue'
import type { TaskStatus } from '@/realtime/task'

/** The task store as the home screen sees it, with everything under the test's hand. */
export const fakeTask = reactive({
  taskStatus: 'idle' as TaskStatus,
  isActioningStatus: false,
  staysPaused: false,
  canPause: false,
  currentTaskId: null as string | null,
  totalElapsedTime: 0,
  sentenceList: [] as unknown[],
  speechShareModeEnabled: false,
  isLocalMultiTargetMode: false,
  localMultiTargetBillingMultiplier: 1,
  normalizedSpeechShareAudienceTargetLangs: ['en'],
  isAutoReconnecting: false,
  aiAssistantEnabled: false,
  selectedModel: '1.1',
  startTransTask: vi.fn<(options?: object) => Promise<unknown>>(),
  pauseTransTask: vi.fn<(options?: object) => Promise<unknown>>(),
  resumeTransTask: vi.fn<(...how: string[]) => Promise<unknown>>(),
  stopTransTask: vi.fn<(options?: object) => Promise<unknown>>(),
  setSpeechShareModeEnabled: vi.fn<(on: boolean) => void>(),
  setOnTaskStopped: vi.fn<(callback: unknown) => void>(),
})

/**
 * A shallow copy: tests should replace the arrays, as one filled in place would stay filled after
 * a reset.
 */
const fresh = { ...fakeTask }

export function resetTask(): void {
  // Assigned into the same object, because components and tests hold on to it.
  Object.assign(fakeTask, fresh)
  for (const member of Object.values(fakeTask)) if (vi.isMockFunction(member)) member.mockReset()
}

/**
 * Sets the flags that go with a status: 'paused' gives `staysPaused` alone, 'stopping' gives
 * `isActioningStatus` alone.
 */
export function moveTo(status: TaskStatus): void {
  fakeTask.taskStatus = status
  fakeTask.staysPaused = status === 'paused'
  fakeTask.canPause = status === 'running'
  fakeTask.isActioningStatus = ['starting', 'pausing', 'resuming', 'stopping'].includes(status)
}
