/** Comes back after a lost connection or a server move, without a limit. */
import { CallLinkBusinessCode } from '@shared/service/call'
import { createLatest } from '@shared/util/latest'
import { createPhases } from '@/core/phases'
import { watchLineReturn } from '@/core/socket'
import { steadyTimers } from '@/core/timers'
import { businessCodeOf, isCallGone, logFailure } from '../api/failures'
import type { Joining } from './joining'
import { GUEST_LINE } from './phases'
import type { GuestState } from './state'

const FAST_TRIES = 8

/**
 * Tries 1 to 8 each wait 1.5 seconds; from the 9th on it is 5 seconds.
 */
const rejoinDelayMs = (count: number): number => (count <= FAST_TRIES ? 1500 : 5000)

export function createRejoin(
  guest: GuestState,
  { joinGuestSeat }: Joining,
  end: (how: 'over' | 'replace') => void,
): void {
  // Kept apart from the page's phases: the page stays in 'waiting' or 'call' while the line is
  // lost and regained.
  const line = createPhases('off', GUEST_LINE)
  const loseLine = (): void => line.apply('lineLost')
  let tries = 0

  // Only a call that is gone or a seat that is taken ends the page. Other failures,
  // 'join_overtaken' among them, go back to 'lost' and so to the next try.
  function takeFailure(error: unknown): void {
    const code = businessCodeOf(error)
    if (isCallGone(code)) return end('over')
    // The stored seat is a later tab's now.
    if (code === CallLinkBusinessCode.SEAT_TAKEN) return end('replace')
    logFailure('Not back in the call yet', error)
    line.apply('failed')
  }

  line.during(['off', 'up'], () => void (tries = 0))
  line.during(['lost', 'returning'], () =>
    // What hangs was asked for on the old line.
    watchLineReturn(() => {
      // A hanging try drops from 'returning' to 'lost', and 'due' starts a new one at once. From
      // 'lost', 'due' alone cuts the wait short.
      line.apply('lineReturned')
      line.apply('due')
    }),
  )
  line.during(['lost'], () => {
    tries += 1
    return steadyTimers.after(rejoinDelayMs(tries), () => line.apply('due'))
  })
  line.during(['returning'], () => {
    // Each visit has its own token, cancelled on leaving, so a try that answers late can neither
    // mark a newer line as up nor end the page.
    const visit = createLatest()
    const isCurrent = visit.hold()
    joinGuestSeat(isCurrent).then(
      () => isCurrent() && line.apply('returned'),
      (error: unknown) => isCurrent() && takeFailure(error),
    )
    return visit.cancel
  })

  guest.during(['waiting', 'call'], () => {
    line.apply('seated')
    return () => line.apply('left')
  })
  // 'off' has no step for 'lineLost', so a socket that closes during the first join starts no
  // rejoin.
  guest.runtime.setOnMigration(loseLine)
  guest.runtime.setOnSocketClosed(loseLine)
}
