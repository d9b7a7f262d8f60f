/** How the page follows the call: waiting, connected, turned down, over. */
import { ref, watch } from 'vue'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import { createCallRingTimeout } from '../runtime/ringTimeout'
import { type CallConnectionState, secondsSince } from '../runtime/state'
import type { Invitation } from './invitation'
import type { Joining } from './joining'
import { createRejoin } from './rejoin'
import type { GuestState } from './state'

export function createLifecycle(guest: GuestState, joining: Joining, { clearSeatIfCallGone }: Invitation) {
  const { runtime, pageState, invitation, seat } = guest
  const finalSeconds = ref(0)
  const ring = createCallRingTimeout(() => end(true))
  const cancelRejoin = createRejoin(guest, joining, end)

  /** Closes all that is open. A join that is kept still stores the seat that it is granted. */
  function teardownGuestCall({ keepsJoin = false } = {}): void {
    ring.stop()
    runtime.setWaitingSound(false)
    guest.steps.cancel()
    if (!keepsJoin) joining.abandon()
    guest.joining.value = joining.isInFlight()
    cancelRejoin()
    runtime.disconnect()
    runtime.stopPlayback()
    runtime.releaseMicrophone()
  }

  function end(keepsSeat: boolean): void {
    runtime.playHangupSound()
    finalSeconds.value = secondsSince(runtime.callStartedAt, Date.now())
    pageState.value = 'ended'
    teardownGuestCall()
    if (!keepsSeat) seat.writeGuestSeat(null)
  }

  const REACTIONS: Partial<Record<CallConnectionState, () => void>> = {
    live() {
      if (invitation.value) invitation.value.status = 'active'
      if (pageState.value === 'waiting') pageState.value = 'call'
    },
    ended() {
      const isReplaced = runtime.endReason === 'replaced'
      if (isReplaced) void clearSeatIfCallGone()
      end(isReplaced)
    },
    declined() {
      teardownGuestCall()
      seat.writeGuestSeat(null)
      if (invitation.value) Object.assign(invitation.value, { seatTaken: false, status: 'waiting' })
      pageState.value = 'entry'
      toast.info(t('callLink.declinedByHost'))
    },
  }
  watch(
    () => runtime.connectionState,
    (state) => REACTIONS[state]?.(),
    { flush: 'sync' },
  )
  watch(
    () => pageState.value === 'waiting',
    (isWaiting) => {
      runtime.setWaitingSound(isWaiting)
      if (isWaiting) ring.start()
      else ring.stop()
    },
    { flush: 'sync' },
  )

  return { finalSeconds, teardownGuestCall, end }
}

export type Lifecycle = ReturnType<typeof createLifecycle>
