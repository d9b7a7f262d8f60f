/** The clock of a task: seconds that passed, and seconds that the account has left. */
import { ref, watch, type Ref } from 'vue'
import type { Timers } from '@shared/util/timers'
import type { TaskStatus } from './status'

const TICK_MS = 1000
/** The service's figure lags behind; only a real difference replaces ours. */
const REMAINING_TOLERANCE_S = 3

/** How far a result may lie ahead of the time that has passed; beyond it, its times are wrong. */
const RESULT_LEAD_MS = 60_000

/** Counts by the wall clock where the system freezes timers, as Android does. */
export interface WallClockSampler {
  anchor(): void
  clear(): void
  calibrate(): void
  /** Whole seconds since the last sample: of running time, and of all time. */
  sample(running: boolean): { elapsed: number; remaining: number }
}

export interface TaskClockOptions {
  taskStatus: Readonly<Ref<TaskStatus>>
  timers: Timers
  sampler?: WallClockSampler | null
  /** False while nobody can see the interface, and its timers may stand still. */
  isForeground?: Readonly<Ref<boolean>>
}

const isTime = (value: unknown): value is number =>
  typeof value === 'number' && Number.isFinite(value) && value >= 0

export function createTaskClock({ taskStatus, timers, sampler, isForeground }: TaskClockOptions) {
  const remainingTime = ref(0)
  const totalElapsedTime = ref(0)
  let cancelTick: (() => void) | null = null
  /** When the task would have begun, had it never paused. */
  let begunAt = Date.now()
  /** What the service has likely heard. The clock never goes back, so after a lost line it may wait for this. */
  let heardSeconds = 0
  let stuckMs = (): number => 0

  const stuckSeconds = (): number => Math.floor(stuckMs() / 1000)

  /** While the line is stuck the clock stands: none of this time may ever be billed. */
  function count(seconds: number): void {
    heardSeconds += seconds
    totalElapsedTime.value = Math.max(totalElapsedTime.value, heardSeconds - stuckSeconds())
  }

  function sampleTaskClock(running = taskStatus.value === 'running'): void {
    if (!sampler || !cancelTick) return
    const { elapsed, remaining } = sampler.sample(running)
    remainingTime.value = Math.max(0, remainingTime.value - remaining)
    count(elapsed)
  }

  function tick(): void {
    if (sampler) return sampleTaskClock()
    if (remainingTime.value > 0) remainingTime.value -= 1
    if (taskStatus.value === 'running') count(1)
  }

  function stopTimer(): void {
    sampleTaskClock()
    cancelTick?.()
    cancelTick = null
  }

  function startTimer(remainingSeconds: number | undefined): void {
    stopTimer()
    remainingTime.value = isTime(remainingSeconds) ? Math.floor(remainingSeconds) : 0
    begunAt = Date.now() - totalElapsedTime.value * 1000
    sampler?.anchor()
    cancelTick = timers.every(TICK_MS, tick)
  }

  /** The clock never goes back. */
  function syncElapsedTime(seconds: unknown): void {
    if (!isTime(seconds)) return
    sampleTaskClock()
    heardSeconds = Math.max(heardSeconds, Math.floor(seconds))
    if (Math.floor(seconds) <= totalElapsedTime.value) return
    totalElapsedTime.value = Math.floor(seconds)
    sampler?.calibrate()
  }

  function syncElapsedTimeFromMs(ms: unknown): void {
    if (isTime(ms) && ms > 0) syncElapsedTime(Math.ceil(ms / 1000))
  }

  function syncElapsedTimeFromRealtimePayload(payload: {
    endMs?: number
    startMs?: number
    beginTime?: number
  }): void {
    const ms = payload.endMs ?? payload.startMs ?? payload.beginTime ?? 0
    if (ms <= Date.now() - begunAt + RESULT_LEAD_MS) syncElapsedTimeFromMs(ms)
  }

  function syncRemainingTime(seconds: unknown): void {
    if (isTime(seconds) && Math.abs(seconds - remainingTime.value) > REMAINING_TOLERANCE_S) {
      remainingTime.value = Math.floor(seconds)
    }
  }

  function reset(): void {
    remainingTime.value = 0
    totalElapsedTime.value = 0
    heardSeconds = 0
    sampler?.clear()
  }

  function followStatus(before: TaskStatus): void {
    sampleTaskClock(before === 'running')
    if (before === 'running') heardSeconds -= stuckSeconds()
  }

  watch(taskStatus, (_, before) => followStatus(before), { flush: 'sync' })
  if (isForeground) watch(isForeground, () => sampleTaskClock())

  return {
    remainingTime,
    totalElapsedTime,
    /** Lets the clock know for how long the task's line has carried nothing. */
    followLine(ageOfSilence: () => number): void {
      stuckMs = ageOfSilence
    },
    startTimer,
    stopTimer,
    sampleTaskClock,
    syncElapsedTime,
    syncElapsedTimeFromMs,
    syncElapsedTimeFromRealtimePayload,
    syncRemainingTime,
    reset,
  }
}
