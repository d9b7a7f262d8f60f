import { TIMERS_READY } from './timerMessages'
import type { TimerAnswer, TimerRequest } from './timerMessages'
import { plainTimers } from '@shared/util/timers'
import type { Timers } from '@shared/util/timers'

interface WaitingTimer {
  dueAt: number
  run: () => void
  /** Set while this thread's own timer counts. */
  cancelPlain: (() => void) | null
}

/** The part of a worker that we use. */
export type TimerWorker = Pick<Worker, 'postMessage' | 'addEventListener'>

/**
 * Timers that keep their pace in a hidden page, where the browser slows down the page's own to one
 * tick a second and later one a minute. A small worker counts; until it has loaded, and where there
 * is none, the page's timers do.
 */
export function createSteadyTimers(startWorker: () => TimerWorker | null): Timers {
  const waiting = new Map<number, WaitingTimer>()
  let nextId = 1
  let worker: TimerWorker | null | undefined
  let isWorkerReady = false

  const now = (): number => performance.now()

  function ring(id: number): void {
    const timer = waiting.get(id)
    if (!timer) return
    waiting.delete(id)
    timer.run()
  }

  function ask(request: TimerRequest): void {
    worker?.postMessage(request)
  }

  function handOver(): void {
    isWorkerReady = true
    for (const [id, timer] of waiting) {
      timer.cancelPlain?.()
      timer.cancelPlain = null
      ask({ id, delayMs: Math.max(0, timer.dueAt - now()) })
    }
  }

  function ensureWorker(): void {
    if (worker !== undefined) return
    worker = startWorker()
    worker?.addEventListener('message', (event) => {
      const { data } = event as MessageEvent<TimerAnswer>
      if (data === TIMERS_READY) handOver()
      else ring(data)
    })
  }

  function after(delayMs: number, run: () => void): () => void {
    ensureWorker()
    const id = nextId
    nextId += 1
    const timer: WaitingTimer = { dueAt: now() + delayMs, run, cancelPlain: null }
    waiting.set(id, timer)
    if (isWorkerReady) ask({ id, delayMs })
    else timer.cancelPlain = plainTimers.after(delayMs, () => ring(id))
    return () => {
      if (!waiting.delete(id)) return
      if (timer.cancelPlain) timer.cancelPlain()
      else ask({ id, delayMs: null })
    }
  }

  /**
   * Each tick asks for the next one. Were the worker to tick by itself, the ticks that a busy page
   * missed would all arrive at once, and a heartbeat would count them as unanswered pings. Ticks keep
   * to their grid, unless one came so late that the next would follow on its heels.
   */
  function every(intervalMs: number, run: () => void): () => void {
    let cancel: () => void
    const schedule = (dueAt: number): void => {
      cancel = after(Math.max(0, dueAt - now()), () => {
        const nextDueAt = dueAt + intervalMs
        schedule(nextDueAt - now() >= intervalMs / 2 ? nextDueAt : now() + intervalMs)
        run()
      })
    }
    schedule(now() + intervalMs)
    return () => cancel()
  }

  return { after, every }
}

function startTimerWorker(): TimerWorker | null {
  if (typeof Worker === 'undefined') return null
  try {
    return new Worker(new URL('./steadyTimersWorker.ts', import.meta.url), {
      type: 'module',
      name: 'rovuze-steady-timers',
    })
  } catch (error) {
    console.warn('[SteadyTimers] no worker, the page counts itself:', error)
    return null
  }
}

/** For everything that must keep its pace while the window is hidden: heartbeat, pacing, reconnects. */
export const steadyTimers = createSteadyTimers(startTimerWorker)
