/** Requests that have to reach the service, however long the line is lost. */
import { watchLineReturn } from '@/core/socket'
import { steadyTimers } from '@/core/timers'
import { isUnanswered } from './failures'

const NEXT_TRY_MS = 3000

/** Runs once: after the delay, or as soon as a lost line may be back. Returns what calls it off. */
function afterDelayOrReturn(delayMs: number, run: () => void): () => void {
  const goOn = (): void => {
    callOff()
    run()
  }
  const stops = [steadyTimers.after(delayMs, goOn), watchLineReturn(goOn)]
  const callOff = (): void => stops.forEach((stop) => stop())
  return callOff
}

/** Makes a request again and again until the service answers it, be it with a refusal, or nobody wants it. */
export async function untilAnswered(
  ask: () => Promise<unknown>,
  onUnanswered: () => void,
  isWanted = (): boolean => true,
): Promise<void> {
  while (isWanted()) {
    try {
      await ask()
      return
    } catch (error) {
      if (!isUnanswered(error)) throw error
      if (isWanted()) onUnanswered()
    }
    await new Promise<void>((resolve) => afterDelayOrReturn(NEXT_TRY_MS, resolve))
  }
}
