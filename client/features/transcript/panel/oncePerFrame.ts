/**
 * What live speech changes in the panels is handed over with the next picture. After a lost connection
 * hundreds of results come at once, and drawing each would keep the page busy for seconds. A hidden page has
 * no pictures and draws nothing; it catches up when it is seen again.
 */
import { effect, onScopeDispose, type ShallowRef, shallowRef } from 'vue'

/** Speech never makes as many changes between two pictures. Such a flood is drawn when it is over. */
const FLOOD_CHANGES = 10
/** Or now and then, when it takes long. */
const LONGEST_WAIT_MS = 500

/** What waits for a picture, and how often it has changed since the last one. */
const waiting = new Map<() => void, number>()
let waitingSince = 0

function request(update: () => void): void {
  if (waiting.size === 0) {
    waitingSince = performance.now()
    requestAnimationFrame(handOver)
  }
  waiting.set(update, (waiting.get(update) ?? 0) + 1)
}

function handOver(): void {
  const updates = [...waiting.keys()]
  const isFlood = Math.max(...waiting.values()) > FLOOD_CHANGES
  if (isFlood && performance.now() - waitingSince < LONGEST_WAIT_MS) {
    for (const update of updates) waiting.set(update, 0)
    requestAnimationFrame(handOver)
    return
  }
  waiting.clear()
  for (const update of updates) update()
}

export function oncePerFrame<T>(getter: () => T): Readonly<ShallowRef<T>> {
  const shown = shallowRef() as ShallowRef<T>
  const update = effect(() => void (shown.value = getter()), { scheduler: () => request(update) })
  onScopeDispose(() => waiting.delete(update))
  return shown
}
