/** How the page follows the call: waiting, connected, turned down, over. */
import { ref, watch } from 'vue'
import { createCallRingTimeout } from '../runtime/ringTimeout'
import { type CallConnectionState, markOver, secondsSince } from '../runtime/state'
import type { Invitation } from './invitation'
import type { Joining } from './joining'
import { OVER_PHASES } from './phases'
import { createRejoin } from './rejoin'
import type { GuestState } from './state'

/**
 * Neither the runtime nor a handler sets the page's state directly: events go through guest.apply,
 * and the work hangs on the phase that is entered or left. The returned end also serves the
 * guest's own ways out.
 */
export function createLifecycle(
  guest: GuestState,
  joining: Joining,
  { clearSeatIfCallGone, explainDecline }: Invitation,
) {
  const { runtime, invitation, seat } = guest
  const finalSeconds = ref(0)

  /** Only a call that is over frees the seat: a later tab may have it, or the guest asks again. */
  function end(how: 'over' | 'replace' | 'ringOut'): void {
    // The phase moves first, and leaving it hangs up. Abandoning then makes a join still on its
    // way stale, so its late answer cannot bring the seat back.
    guest.apply(how)
    joining.abandon()
    if (how === 'over') seat.writeGuestSeat(null)
  }

  // Unlike end('over'), this leaves the stored seat alone, so the guest can take it again from the
  // form.
  function backToForm(): void {
    guest.apply('back')
    joining.abandon()
  }

  const REACTIONS: Partial<Record<CallConnectionState, () => void>> = {
    live() {
      // Back on the form, this status is what makes isInCall true, so that the red button ends the
      // call instead of declining it.
      if (invitation.value) invitation.value.status = 'active'
      guest.apply('connected')
    },
    ended() {
      // The watcher below is synchronous, so endReason must be set before connectionState becomes
      // 'ended'.
      const isReplaced = runtime.endReason === 'replaced'
      if (isReplaced) void clearSeatIfCallGone()
      end(isReplaced ? 'replace' : 'over')
    },
    declined() {
      guest.apply('decline')
      joining.abandon()
      seat.writeGuestSeat(null)
      // With the seat gone but seatTaken still true, requireOwnSeat would throw and the guest
      // could not ask again.
      if (invitation.value) Object.assign(invitation.value, { seatTaken: false, status: 'waiting' })
      void explainDecline()
    },
  }

  // Taken as 'ending' begins: hanging up after 65 seconds shows 65, however long the service takes
  // to answer.
  guest.during(['ending', ...OVER_PHASES], () => {
    runtime.playHangupSound()
    finalSeconds.value = secondsSince(runtime.callStartedAt, Date.now())
  })
  guest.during(['ended'], () => markOver(runtime))
  // Whatever becomes of the line, nobody hears the guest once these are left.
  guest.during(['joining', 'waiting', 'call'], () => () => {
    guest.steps.cancel()
    runtime.disconnect()
    runtime.stopPlayback()
    runtime.releaseMicrophone()
  })
  guest.during(['waiting'], () => {
    const ring = createCallRingTimeout(() => end('ringOut'))
    runtime.setWaitingSound(true)
    ring.start()
    return () => {
      runtime.setWaitingSound(false)
      ring.stop()
    }
  })
  createRejoin(guest, joining, end)
  watch(
    () => runtime.connectionState,
    (state) => REACTIONS[state]?.(),
    { flush: 'sync' },
  )

  return { finalSeconds, end, backToForm }
}

export type Lifecycle = ReturnType<typeof createLifecycle>
