/** Requests that have to reach the service, however long the line is lost. */
import { outcomeOf, UnexpectedAnswerError } from './errors'
import { watchLineReturn } from '../socket/lineReturn'
import { steadyTimers } from '../timers/steadyTimers'

const NEXT_TRY_MS = 3000

/** After the delay, or as soon as a lost line may be back. */
const nextTry = (): Promise<void> =>
  new Promise((resolve) => {
    const goOn = (): void => {
      callOff()
      stopWatching()
      resolve()
    }
    const callOff = steadyTimers.after(NEXT_TRY_MS, goOn)
    const stopWatching = watchLineReturn(goOn)
  })

/**
 * Makes a request again and again until the service has answered, or nobody wants it any more: then the answer is
 * false. Rejects when the service refuses, or answers what can't be read. The first try may be under way.
 */
export async function untilAnswered(
  ask: () => Promise<unknown>,
  onUnanswered: () => void,
  isWanted = (): boolean => true,
  underWay = ask(),
): Promise<boolean> {
  for (let answer = underWay; ; answer = ask()) {
    try {
      await answer
      return true
    } catch (error) {
      if (error instanceof UnexpectedAnswerError || outcomeOf(error) === 'refused') throw error
    }
    onUnanswered()
    await nextTry()
    if (!isWanted()) return false
  }
}
