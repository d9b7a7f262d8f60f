/** The guest's own ways out: ending a call, and declining an invitation. */
import { ref, watch } from 'vue'
import { CallLinkBusinessCode, type CallLinkPublicInfo } from '@shared/service/call'
import type { IsCurrent } from '@shared/util/latest'
import { untilAnswered } from '@/core/http'
import { readTabText, removeTabText, writeTabMark } from '@/core/platform'
import { callLinkApi } from '../api/callLinkApi'
import { businessCodeOf, callLinkErrorKey, isCallGone } from '../api/failures'
import type { Invitation } from './invitation'
import type { Lifecycle } from './lifecycle'
import { seatTakenError } from './seat'
import type { GuestState } from './state'

const { SEAT_TAKEN, ACTIVE_EXISTS } = CallLinkBusinessCode

type Choice = 'end' | 'decline'

export function createLeaving(guest: GuestState, { recheckSeatConflict }: Invitation, { end }: Lifecycle) {
  const { callCode, region, isInCall, errorKey, seat } = guest
  /** For a page that is loaded anew before the service could be reached. */
  const untoldKey = `callLink.untoldLeave.${callCode}`
  const showEndConfirm = ref(false)
  const isEndDelayed = ref(false)
  let isConfirmationValid: IsCurrent | null = null

  async function tell(choice: Choice, call: CallLinkPublicInfo, refusedEpoch?: number): Promise<unknown> {
    // A join of this guest's, from here or another tab, may or may not have counted. The secret proves whose it was.
    const isUncertain = refusedEpoch !== undefined || seat.readGuestSeat()?.attempt !== undefined
    const { guestEpoch: epoch, seatTaken } = isUncertain ? await guest.resolve() : call
    const secret = seat.requireOwnSeat()?.secret ?? null
    if (epoch === refusedEpoch || (seatTaken && !secret)) throw seatTakenError()
    try {
      if (choice === 'decline')
        return await callLinkApi.declineInvitation(callCode, epoch, call.seatTaken ? secret : null, region)
      if (!secret) throw seatTakenError()
      return await callLinkApi.endAsGuest(callCode, epoch, secret, region)
    } catch (error) {
      // It may also have arrived just ahead of this, or somebody else has asked to join and withdrawn.
      if (businessCodeOf(error) === SEAT_TAKEN) return tell(choice, call, epoch)
      throw error
    }
  }

  /** A call that is gone already needs no ending. */
  async function takeRefusal(choice: Choice, call: CallLinkPublicInfo, error: unknown): Promise<void> {
    const isLeaving = (): boolean => guest.isAt('ending')
    const refused = businessCodeOf(error)
    const isConflict = refused === ACTIVE_EXISTS || (refused === SEAT_TAKEN && call.seatTaken)
    const businessCode = choice === 'decline' && isConflict ? await recheckSeatConflict(isLeaving) : refused
    if (isCallGone(businessCode ?? undefined)) return end('over')
    if (businessCode !== null) errorKey.value = callLinkErrorKey({ businessCode })
    guest.apply('refused')
  }

  /** The guest is gone at once. The service hears of it as soon as it can be reached, even from another page. */
  async function leave(choice: Choice): Promise<void> {
    const call = guest.invitation.value
    if (!call || !guest.isAt('entry', 'call') || isInCall.value !== (choice === 'end')) return
    errorKey.value = ''
    writeTabMark(untoldKey, choice)
    guest.apply('leave')
    try {
      await untilAnswered(
        () => tell(choice, call),
        () => (isEndDelayed.value = true),
      )
      end('over')
    } catch (error) {
      await takeRefusal(choice, call, error)
    } finally {
      removeTabText(untoldKey)
    }
  }

  function openEndConfirm(): void {
    if (!isInCall.value || !guest.isAt('entry', 'call')) return
    guest.restoreCallStart()
    isConfirmationValid = guest.steps.hold()
    showEndConfirm.value = true
  }

  async function confirmEnd(): Promise<void> {
    if (!isConfirmationValid?.()) return
    isConfirmationValid = null
    await leave('end')
  }

  guest.during(['ending'], () => () => (isEndDelayed.value = false))
  watch(guest.pageState, () => (showEndConfirm.value = false), { flush: 'sync' })

  return {
    showEndConfirm,
    isEndDelayed,
    openEndConfirm,
    confirmEnd,
    /** The red button of the form. */
    endOrDecline: async (): Promise<void> => (isInCall.value ? openEndConfirm() : leave('decline')),
    async leaveAsBeforeReload(): Promise<void> {
      if (readTabText(untoldKey)) await leave(isInCall.value ? 'end' : 'decline')
    },
  }
}
