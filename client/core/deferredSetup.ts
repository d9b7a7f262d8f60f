/** Set-up of an area that the first screen doesn't need: loading its stores and connecting its ports. */
import { loadLocale } from '@/locales'
import { withinTime } from '@shared/util/time'
import { retryLoading } from './retryLoading'

const TASK_WAITS_MS = 3000

const waiting = new Map<string, () => Promise<unknown>>()
const running = new Set<Promise<unknown>>()

/**
 * For an area's `install.ts`. It runs once the first screen stands and all texts are there, and again
 * until it has succeeded.
 */
export function deferSetup(name: string, setUp: () => Promise<unknown>): void {
  waiting.set(name, setUp)
}

/** Starts what has not been started, and resolves when everything is done. */
export async function runDeferredSetup(): Promise<void> {
  for (const [name, setUp] of waiting) {
    const run = retryLoading(name, () => loadLocale().then(setUp)).finally(() => running.delete(run))
    running.add(run)
  }
  waiting.clear()
  await Promise.all(running)
}

/**
 * A task that is started at once must still get its keywords and its recording. An area that can't be
 * loaded holds it back for a moment only, and joins when it arrives.
 */
export async function awaitDeferredSetup(): Promise<void> {
  if (waiting.size + running.size === 0) return
  await withinTime(TASK_WAITS_MS, runDeferredSetup()).catch(() =>
    console.warn('[main] Going on before all areas are set up'),
  )
}
