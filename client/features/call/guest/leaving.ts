/** The guest's own ways out: ending a call, and declining an invitation. */
import { ref, watch } from 'vue'
import { CallLinkBusinessCode, type CallLinkPublicInfo } from '@shared/service/call'
import type { IsCurrent } from '@shared/util/latest'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import { callLinkApi } from '../api/callLinkApi'
import { businessCodeOf, callLinkErrorKey, isCallGone } from '../api/failures'
import type { Invitation } from './invitation'
import type { Lifecycle } from './lifecycle'
import { seatTakenError } from './seat'
import type { GuestState } from './state'

const { SEAT_TAKEN, ACTIVE_EXISTS } = CallLinkBusinessCode

type Choice = 'end' | 'decline'

export function createLeaving(guest: GuestState, { recheckSeatConflict }: Invitation, { end }: Lifecycle) {
  const { callCode, region, pageState, isInCall, ending, errorKey } = guest
  const showEndConfirm = ref(false)
  let isConfirmationValid: IsCurrent | null = null

  const isOccupied = (): boolean => guest.joining.value || ending.value

  async function tell(choice: Choice, { guestEpoch, seatTaken }: CallLinkPublicInfo): Promise<unknown> {
    const secret = guest.seat.requireOwnSeat()?.secret ?? null
    if (choice === 'decline')
      return callLinkApi.declineInvitation(callCode, guestEpoch, seatTaken ? secret : null, region)
    if (!secret) throw seatTakenError()
    return callLinkApi.endAsGuest(callCode, guestEpoch, secret, region)
  }

  /** A call that is gone already needs no ending. */
  async function takeRefusal(choice: Choice, call: CallLinkPublicInfo, error: unknown, isCurrent: IsCurrent) {
    const refused = businessCodeOf(error)
    const isConflict = refused === ACTIVE_EXISTS || (refused === SEAT_TAKEN && call.seatTaken)
    const businessCode = choice === 'decline' && isConflict ? await recheckSeatConflict(isCurrent) : refused
    if (businessCode === null || !isCurrent()) return
    if (isCallGone(businessCode)) return end(false)
    errorKey.value = callLinkErrorKey({ businessCode })
    if (pageState.value === 'call') toast.warning(t(errorKey.value))
  }

  async function endOrDeclineAsGuest(choice: Choice): Promise<void> {
    const call = guest.invitation.value
    const fits = choice === 'end' ? isInCall.value : pageState.value === 'entry' && !isInCall.value
    if (!call || !fits || isOccupied()) return
    const isCurrent = guest.steps.hold()
    ending.value = true
    errorKey.value = ''
    try {
      await tell(choice, call)
      if (isCurrent()) end(false)
    } catch (error) {
      if (isCurrent()) await takeRefusal(choice, call, error, isCurrent)
    } finally {
      ending.value = false
    }
  }

  function openEndConfirm(): void {
    if (!isInCall.value || isOccupied()) return
    guest.restoreCallStart()
    isConfirmationValid = guest.steps.hold()
    showEndConfirm.value = true
  }

  async function confirmEnd(): Promise<void> {
    if (!isConfirmationValid?.()) return
    isConfirmationValid = null
    await endOrDeclineAsGuest('end')
  }

  watch(pageState, () => (showEndConfirm.value = false), { flush: 'sync' })

  return {
    showEndConfirm,
    openEndConfirm,
    confirmEnd,
    /** The red button of the form. */
    endOrDecline: async (): Promise<void> =>
      isInCall.value ? openEndConfirm() : endOrDeclineAsGuest('decline'),
  }
}
