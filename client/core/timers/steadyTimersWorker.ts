import { TIMERS_READY } from './timerMessages'
import type { TimerAnswer, TimerRequest } from './timerMessages'

/** Keeps time for the page: a worker's timers run on when the page is hidden. */
const running = new Map<number, ReturnType<typeof setTimeout>>()

function answer(message: TimerAnswer): void {
  self.postMessage(message)
}

self.addEventListener('message', ({ data }: MessageEvent<TimerRequest>) => {
  clearTimeout(running.get(data.id))
  running.delete(data.id)
  if (data.delayMs === null) return
  const ring = (): void => {
    running.delete(data.id)
    answer(data.id)
  }
  running.set(data.id, setTimeout(ring, data.delayMs))
})

answer(TIMERS_READY)
