import { CallLinkBusinessCode } from '@shared/service/call'
import { businessCodeOf, isCallGone, logFailure } from '../api/failures'
import type { Joining } from './joining'
import type { GuestState } from './state'

const FAST_TRIES = 8

export const rejoinDelayMs = (count: number): number => (count <= FAST_TRIES ? 1500 : 5000)

/** Comes back after a lost connection or a server move, without a limit. Returns what cancels it. */
export function createRejoin(
  { runtime, pageState, steps }: GuestState,
  { joinGuestSeat }: Joining,
  end: (keepsSeat: boolean) => void,
): () => void {
  let count = 0
  /** Set from the wait until its try is over. */
  let timer: ReturnType<typeof setTimeout> | undefined

  function cancel(): void {
    clearTimeout(timer)
    timer = undefined
    count = 0
  }

  async function rejoin(): Promise<void> {
    const isCurrent = steps.hold()
    try {
      await joinGuestSeat()
      if (isCurrent()) cancel()
    } catch (error) {
      if (!isCurrent()) return
      timer = undefined
      const code = businessCodeOf(error)
      if (isCallGone(code)) return end(false)
      // The stored seat is a later tab's now.
      if (code === CallLinkBusinessCode.SEAT_TAKEN) return end(true)
      logFailure('Not back in the call yet', error)
      scheduleRejoin()
    }
  }

  function scheduleRejoin(): void {
    if (timer !== undefined || runtime.terminalState) return
    if (pageState.value !== 'call' && pageState.value !== 'waiting') return
    count += 1
    timer = setTimeout(rejoin, rejoinDelayMs(count))
  }

  runtime.setOnMigration(scheduleRejoin)
  runtime.setOnSocketClosed(scheduleRejoin)
  return cancel
}
